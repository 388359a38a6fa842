export { account } from './account/account.ts';
export { agentFlow } from './agentFlow.ts';
export { analytics } from './analytics.ts';
export { auth } from './auth.ts';
export { files } from './files.ts';
export { im } from './im/im.ts';
export { tasks } from './tasks.ts';
