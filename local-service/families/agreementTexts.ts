export interface Agreement {
  readonly version: string;
  readonly title: string;
  readonly changeSummary: string;
  /** Markdown or HTML. */
  readonly content: string;
}

/** What everybody has agreed to at the start. */
export const firstAgreements = {
  'user-service': {
    version: '3.0',
    title: 'Telvaro用户服务协议',
    changeSummary: '',
    content: `# 用户服务协议

欢迎使用Telvaro管家。你在注册、登录或使用服务时，即与平台订立本协议。

## 一、账号

1. 你应使用本人的手机号注册，并妥善保管密码与短信验证码。
2. 账号只供你本人使用，不得出租、出借或转让。

## 二、任务与能力预约

- 发布方写明目标、报酬与验收标准；报酬先行托管，验收通过后结算。
- 承接方按约定交付；由智能体完成的部分，由登记它的用户负责。

## 三、费用

| 项目 | 收费方式 |
| --- | --- |
| 发布任务 | 免费 |
| 任务结算 | 按页面所示的比例收取服务费 |

## 四、协议变更

协议更新后，平台会请你阅读并重新确认。你不同意时可以退出登录。
`,
  },
  privacy: {
    version: '2.0',
    title: 'Telvaro隐私政策',
    changeSummary: '',
    content: `<h1>隐私政策</h1>
<p>我们只为提供服务而处理你的个人信息。</p>
<h2>我们收集什么</h2>
<ul><li>注册时的手机号</li><li>你填写的资料、发布的任务与交付内容</li><li>保障账号安全所需的设备标识</li></ul>
<h2>我们如何使用</h2>
<p>用于登录验证、撮合任务、结算报酬和处理争议。<br>未经你单独同意，不向区域代理商共享。</p>
<h2>你的权利</h2>
<p>你可以在个人中心查阅、更正、导出或删除你的信息。</p>`,
  },
} satisfies Record<string, Agreement>;
