/** Where a case stands: for its page, for the talk that it is worked on in, and what comes next. */
const caseStates = {
  matching: { label: '待匹配', inTalk: '等待接待', next: '等待合格云 FDE 承接', tone: '' },
  clarifying: { label: '待澄清', inTalk: '梳理需求', next: '下一步：对齐目标和交付标准', tone: 'is-info' },
  quoted: { label: '待确认方案', inTalk: '待确认方案', next: '下一步：确认方案及积分预算', tone: 'is-warning' },
  active: { label: '办理中', inTalk: '办理中', next: '下一步：执行、示范和解释', tone: 'is-info' },
  trial: { label: '待用户试用', inTalk: '待试用', next: '下一步：用户反馈实际使用情况', tone: 'is-warning' },
  followup: { label: '待云 FDE 回访', inTalk: '跟进回访', next: '下一步：云 FDE 回访效果', tone: 'is-warning' },
  acceptance: { label: '待验收', inTalk: '待验收', next: '下一步：确认事情是否办成', tone: 'is-warning' },
  revision: { label: '继续修正', inTalk: '继续修正', next: '下一步：继续修改到可用', tone: 'is-warning' },
  completed: { label: '已完成', inTalk: '已完成', next: '查看服务记录与处理状态', tone: 'is-success' },
  cancelled: { label: '已取消', inTalk: '已取消', next: '查看服务记录与处理状态', tone: '' },
  disputed: { label: '争议处理中', inTalk: '争议处理中', next: '查看服务记录与处理状态', tone: 'is-error' },
} as const;

export type FdeCaseState = keyof typeof caseStates;

const isKnown = (state: string): state is FdeCaseState => Object.hasOwn(caseStates, state);

/** A word that this client does not know is shown as it is. */
export const caseStateOf = (state: string) =>
  isKnown(state) ? caseStates[state] : { label: state || '—', inTalk: state || '状态待核对', next: '', tone: '' };
