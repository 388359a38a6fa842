export const requestTypes = new Map([
  ['access', '数据查阅'],
  ['copy', '数据副本'],
  ['correct', '资料更正'],
  ['delete', '数据删除'],
  ['account_close', '账号注销'],
]);

export const requestStates = new Map([
  ['submitted', { label: '已提交', look: 'is-warning' }],
  ['prepared', { label: '已备妥', look: 'is-info' }],
  ['delivered', { label: '已交付', look: 'is-success' }],
  ['corrected', { label: '已更正', look: 'is-success' }],
  ['cancelled', { label: '已撤回', look: '' }],
  ['planned', { label: '已排期', look: 'is-warning' }],
  ['approved', { label: '已通过', look: 'is-warning' }],
  ['rejected', { label: '已驳回', look: 'is-error' }],
  ['executed', { label: '已执行', look: '' }],
  ['account_closed', { label: '账号已注销', look: '' }],
]);
