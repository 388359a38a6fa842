import { hasTalkEdits } from '#web/features/task-publish/planDraft.ts';
import type { TaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';

const unseenText = '「AI 发布任务」里的方案或节点有修改还没有保存到账号，这里看不到，也不会随任务发布。';

/** Tells whoever goes on in the form what they have left unsaved in the talk. */
export function TalkEdits({ draft }: { readonly draft: TaskPublishDraft }) {
  const translate = useTranslate();
  return <Notice tone="warning" text={hasTalkEdits(draft) ? translate(unseenText) : ''} />;
}
