import { useRef, useState } from 'react';
import { UnreadDraft } from '#web/features/ai-publish/UnreadDraft.tsx';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { FileInput } from '#web/shared/files/FileInput.tsx';
import { CatalogTabs } from '#web/shared/ui/CatalogTabs.tsx';
import { NotThere } from '#web/shared/ui/NotThere.tsx';
import { AssistantMode } from './AssistantMode.tsx';
import type { CommunityMyPostRow, ReferenceKind } from './communityPublishApi.ts';
import type { ComposerTools } from './composerTools.ts';
import { track } from './labels.ts';
import { PostPicker, ReferencePicker } from './PickerDialog.tsx';
import { PlainMode } from './PlainMode.tsx';
import { PostDetailDialog } from './PostDetailDialog.tsx';
import { isInReview } from './publishSession.ts';
import { QuestionDialog } from './QuestionDialog.tsx';
import { goOnWith, type Question } from './questions.ts';
import { useCommunityPublish } from './useCommunityPublish.ts';

export type ComposerMode = 'regular' | 'ai';

interface CommunityComposerProps {
  /** The post that is to be edited. Without one the author goes on where they left off. */
  readonly postId: BusinessId | '';
  readonly mode: ComposerMode;
  readonly onMode: (mode: ComposerMode) => void;
  /** Another post is being written now than the one that was asked for. */
  readonly onOtherPost: () => void;
}

type OpenDialog =
  | { readonly kind: 'question'; readonly question: Question }
  | { readonly kind: 'reference'; readonly of: ReferenceKind }
  | { readonly kind: 'posts' }
  | { readonly kind: 'post'; readonly id: BusinessId };

const modes = { regular: '发帖', ai: 'AI 发帖' };
const acceptedFiles = 'image/jpeg,image/png,image/gif,image/webp,image/bmp,video/mp4,video/quicktime,video/webm,video/x-msvideo,.m4v';

/** Writes one post, by hand or with the assistant. Both modes show the same draft. */
export function CommunityComposer({ postId, mode, onMode, onOtherPost }: CommunityComposerProps) {
  const controller = useCommunityPublish(postId);
  const { phase, session, prompt, error, busy, askedPostId, isClosed } = useController(controller);
  const [opened, open] = useState<OpenDialog>();
  const fileInput = useRef<HTMLInputElement>(null);
  const close = () => {
    open(undefined);
    controller.change({ askedPostId: '' });
  };

  async function agree({ act }: Question) {
    const before = controller.getState().session;
    close();
    await act(controller);
    const { session: after } = controller.getState();
    if (postId && after && after.sessionId !== before?.sessionId) onOtherPost();
  }

  /** What can be edited takes the place of this post, if its author agrees. Anything else is there to be read. */
  function choosePost({ id, status }: CommunityMyPostRow) {
    const isEditable = (status === 'draft' || status === 'rejected') && !isInReview(controller.getState().session);
    open(isEditable ? { kind: 'question', question: goOnWith(id) } : { kind: 'post', id });
  }

  const tools: ComposerTools = {
    controller,
    tabs: (
      <CatalogTabs
        items={Object.values(modes)}
        value={modes[mode]}
        label="发布方式"
        track={[`${track}.changeMode`, `${track}.changeMode.2`]}
        disabled={busy !== ''}
        onChange={(label) => onMode(label === modes.ai ? 'ai' : 'regular')}
      />
    ),
    ask: (question) => open({ kind: 'question', question }),
    pickReference: (of) => open({ kind: 'reference', of }),
    pickPost: () => open({ kind: 'posts' }),
    addFiles: () => fileInput.current?.click(),
  };
  const question = opened?.kind === 'question' ? opened.question : askedPostId && phase !== 'unread' ? goOnWith(askedPostId) : undefined;
  const hasText = session !== undefined || controller.isEdited() || prompt !== '';
  if (phase === 'unread' && !hasText) {
    return isClosed && error ? (
      <NotThere title="这篇帖子现在不能编辑" detail={error} list="/community?view=mine" label="查看我的帖子" track={`${track}.Link`} />
    ) : (
      <UnreadDraft error={error} track={`${track}.reload`} onRead={controller.readNow} />
    );
  }
  return (
    <>
      {mode === 'ai' ? <AssistantMode {...tools} /> : <PlainMode {...tools} onAssistant={() => onMode('ai')} />}
      <FileInput ref={fileInput} accept={acceptedFiles} label="上传帖子附件" track={`${track}.input.2`} onPick={controller.upload} />
      {question && <QuestionDialog question={question} onClose={close} onAgree={() => agree(question)} />}
      {opened?.kind === 'posts' && <PostPicker onPick={choosePost} onClose={close} />}
      {opened?.kind === 'post' && <PostDetailDialog postId={opened.id} onClose={close} />}
      {opened?.kind === 'reference' && (
        <ReferencePicker
          kind={opened.of}
          onPick={(option) => {
            controller.setReference(opened.of, option);
            close();
          }}
          onClose={close}
        />
      )}
    </>
  );
}
