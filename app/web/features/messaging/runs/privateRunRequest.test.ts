import { expect, test } from 'vitest';
import { buildPrivateRunRequest, type PrivateInstruction } from './privateRunRequest.ts';

const wanted: PrivateInstruction = {
  agent: { id: '5', displayName: '小助手', agentStatus: 1 },
  instruction: '整理周报',
  imageAttachmentId: undefined,
  effort: 'high',
  permission: '',
  workingDirectory: '',
};
const writer = { ...wanted.agent, sandboxMode: 'workspace-write' };

test.each([
  ['没有目录的读写', { permission: 'workspace-write' }, '读写权限需要指定当前电脑上的本地工作目录', 'WORKDIR_REQUIRED'],
  ['没有目录的读写智能体', { agent: writer, workingDirectory: ' ' }, '读写权限需要指定当前电脑上的本地工作目录', 'WORKDIR_REQUIRED'],
  ['太长的目录', { workingDirectory: `/${'a'.repeat(1_024)}` }, '请输入当前电脑上的有效绝对项目路径', 'WORKDIR_INVALID'],
  ['带控制符的目录', { workingDirectory: '/a\tb' }, '请输入当前电脑上的有效绝对项目路径', 'WORKDIR_INVALID'],
  ['网络目录', { workingDirectory: '\\\\server\\share' }, '不支持网络共享路径', 'WORKDIR_FORBIDDEN'],
  ['网络目录', { workingDirectory: '//server/share' }, '不支持网络共享路径', 'WORKDIR_FORBIDDEN'],
  ['相对目录', { workingDirectory: 'work/a' }, '请输入当前电脑上的绝对工作目录', 'WORKDIR_INVALID'],
  ['只有盘符的目录', { workingDirectory: 'D:\\' }, '请输入当前电脑上的绝对工作目录', 'WORKDIR_INVALID'],
] as const)('%s不能发送', (_name, change, text, code) => {
  const build = () => buildPrivateRunRequest('8', { ...wanted, ...change });
  expect(build).toThrow(text);
  expect(build).toThrow(expect.objectContaining({ code }));
});

test('a run names what was chosen and leaves the rest to the agent', () => {
  expect(JSON.parse(JSON.stringify(buildPrivateRunRequest('8', { ...wanted, agent: writer, workingDirectory: ' d:/work ' })))).toEqual({
    agentId: '5',
    conversationId: '8',
    instruction: '整理周报',
    reasoningEffort: 'high',
    workingDirectory: 'd:/work',
  });
  expect(() => buildPrivateRunRequest('-1000', wanted)).toThrow('请选择有效的智能体和真实会话');
});
