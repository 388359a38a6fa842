import type { RepairChip } from '#web/features/ai-publish/AiPublishRejectRepairCard.tsx';

/** Words that the user can begin or go on with. */

export const capabilityExamplePrompts = [
  {
    id: 'design',
    label: 'UI / 官网设计',
    prompt:
      '我为企业提供官网首页及核心子页高保真 UI 设计，覆盖桌面与移动端适配，交付 Figma 源文件与切图，参考报价 3500 元，5 天交付，含 2 次修改。',
  },
  {
    id: 'data',
    label: '数据分析报告',
    prompt: '我可以整理清洗企业业务表格数据，交付指标口径说明、可视化看板与经营分析报告，参考报价 2500 元，4 天交付，含 2 次修改。',
  },
  {
    id: 'dev',
    label: '小程序 / 系统开发',
    prompt: '我可以承接微信小程序与后台接口功能开发，包含页面实现、权限校验、联调测试与上线交付，参考报价 6000 元，7 天交付，含 2 次修改。',
  },
  {
    id: 'copy',
    label: '文案 / 运营策划',
    prompt: '我可以提供品牌与产品推广文案策划，交付定位梳理、核心卖点、多平台发布稿及标题方案，参考报价 1800 元，3 天交付，含 2 次修改。',
  },
] as const;

export const firstQuestion = '你能帮客户完成什么？可以从服务对象、交付内容和大致报价说起。';

export const capabilityRepairChips: readonly RepairChip[] = [
  {
    label: '扩写能力说明（40字+）',
    prompt:
      '服务说明改为：面向有明确业务目标的客户，提供从需求梳理、方案落地到交付验收的标准化专业服务，按约定时限交付可复用成果与说明文档，不包含第三方版权与服务器费用。',
    immediate: true,
  },
  {
    label: '一键补齐不含事项',
    prompt: '不包含事项：不含第三方付费素材及字体版权、不含服务器采购与跨范围额外开发。',
    immediate: true,
  },
  { label: '按退回原因调整', prompt: '请根据退回原因帮我调整：', immediate: false },
];

export const packageRepairChips: readonly RepairChip[] = [
  {
    label: '一键补齐不含事项',
    prompt: '不包含事项：不含第三方付费素材及字体版权、不含服务器采购与跨范围额外需求。',
    immediate: true,
  },
  { label: '一键补齐验收标准', prompt: '验收标准：交付物完整清晰、按约定格式交付且无明显缺陷，包含约定的修改轮次。', immediate: true },
  { label: '调整交付天数或修改次数', prompt: '交付天数：5天，修改次数：2次', immediate: false },
];
