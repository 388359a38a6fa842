export { account } from './account/account.ts';
export { agentFlow } from './agentFlow.ts';
export { analytics } from './analytics.ts';
export { auth } from './auth.ts';
