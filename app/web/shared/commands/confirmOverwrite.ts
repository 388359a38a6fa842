import { businessDialog } from '#web/shared/feedback/businessDialog.ts';

/** Asks the user before they save over a field that was changed elsewhere too. `isDisputed` comes from `rebaseEdits`. */
export const confirmOverwrite = async (isDisputed: boolean): Promise<boolean> =>
  !isDisputed || businessDialog.confirm(question, '按我的填写保存');

const question = '你修改的内容，在另一处也被改过。保存后以你填写的为准；取消则保留你的填写，可先核对现在的内容。';
