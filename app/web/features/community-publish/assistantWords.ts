import type { RepairChip } from '#web/features/ai-publish/AiPublishRejectRepairCard.tsx';

export const assistant = '发帖助手';

/** What one can begin a talk about a post with. */
export const scenarios = [
  {
    id: 'project',
    label: '任务复盘',
    prompt: '想分享近期完成的一个任务项目复盘：背景目标、关键推进过程、最终交付成果与踩坑总结，帮我整理成适合社区阅读的结构化帖子。',
  },
  {
    id: 'capability',
    label: '能力展示',
    prompt: '想展示我最近打磨的一项核心专业能力与典型案例，说明适用场景、交付亮点和协作方式，不要出现任何站外联系方式。',
  },
  {
    id: 'experience',
    label: '经验干货',
    prompt: '想分享一条实战工作流与效率提升经验，按“痛点背景 → 具体做法 → 实际效果”帮我起草一版精炼易读的社区帖子。',
  },
  {
    id: 'collab',
    label: '协作求助',
    prompt: '想在社区发起一个开放协作或方案讨论帖，清晰说明当前进展、遇到的具体卡点以及期望交流的方向。',
  },
] as const;

export const repairChips: readonly RepairChip[] = [
  {
    label: '去站外导流并重拟',
    prompt: '请去掉所有站外联系方式或导流引导，保留核心干货并重新润色一版合规正文。',
    immediate: true,
  },
  {
    label: '优化正文与结构',
    prompt: '请帮我根据退回原因补充具体过程细节、优化结构，生成一版更适合社区审核通过的正文建议。',
    immediate: true,
  },
  { label: '按退回原因补充', prompt: '请根据退回原因帮我调整：', immediate: false },
];

/** Begins what the assistant is told when a field is changed beside the talk. */
export const quickEditWords: Readonly<Record<string, string>> = {
  postType: '帖子类型改为：',
  visibility: '可见范围改为：',
  content: '正文改为：',
};
