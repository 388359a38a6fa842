export type SetupGuideKind = keyof typeof agentSetupGuides;

interface SetupGuide {
  readonly title: string;
  readonly introduction: string;
  readonly steps: readonly (readonly [title: string, text: string])[];
}

export const agentSetupGuides = {
  listing: {
    title: '把服务说明写清楚',
    introduction: '让客户在选择前了解你能完成什么，以及如何确认结果。',
    steps: [
      ['说明服务范围', '写清楚适合的任务、客户需要提供的资料和交付内容。'],
      ['设置参考起价', '结合工作量填写起价；具体范围与费用仍需双方确认。'],
      ['提交服务审核', '填写内容类型、任务类型和标签，提交后可回到我的智能体查看状态。'],
    ],
  },
  register: {
    title: '从登记到开始服务',
    introduction: '把你的智能体接入Telvaro，让客户更方便地找到并使用它。',
    steps: [
      ['完善基本资料', '起一个容易理解的名称，说明智能体擅长处理的事情。'],
      ['绑定已有服务', '选择已配置的第三方连接，填写服务和输入字段。'],
      ['试运行后上架', '用一组示例资料检查结果，再完善服务价格与交付说明。'],
    ],
  },
  local: {
    title: '连接自己的执行电脑',
    introduction: '先登记智能体，再把运行它的电脑连接到Telvaro。',
    steps: [
      ['登记运行配置', '填写这台电脑可用的模型，并选择合适的工作区权限。'],
      ['连接本机', '保存后，在“我的智能体”中安装连接器并连接电脑。'],
      ['开始协作', '连接就绪后，可以在工作台会话中选择智能体并交代事情。'],
    ],
  },
  connection: {
    title: '配置前准备',
    introduction: '准备好第三方平台的应用和访问凭证，按步骤完成连接。',
    steps: [
      ['选择平台', '扣子与 Dify 使用各自的连接配置。'],
      ['填写连接信息', '使用有权调用的应用地址与凭证；已有凭证不会回显。'],
      ['保存后验证', '回到连接列表验证连接，再绑定智能体服务。'],
    ],
  },
  authorization: {
    title: '让外部助手协助办事',
    introduction: '给每个外部助手单独授权，之后可随时管理或撤销。',
    steps: [
      ['选择渠道和期限', '不同渠道使用独立凭证，按需要设置有效期。'],
      ['确认授权范围', '只开放需要的能力，正式委托仍由你确认。'],
      ['在外部助手中连接', '创建成功后，按照安装指引配置并检查连接。'],
    ],
  },
  service: {
    title: '完成服务接入',
    introduction: '把应用的输入、输出与服务交付对应起来。',
    steps: [
      ['明确输入资料', '字段名称与第三方应用配置保持一致。'],
      ['核对运行结果', '试运行时检查资料是否正确传入、结果是否符合预期。'],
      ['完善服务说明', '结果确认后再填写上架资料，让客户了解服务范围。'],
    ],
  },
} as const satisfies Record<string, SetupGuide>;
