import { type ClipboardEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { ConversationDetail } from '#web/features/messaging/conversations.ts';
import { useAgentPreferences } from '#web/features/messaging/runs/agentRunOptions.tsx';
import type { PrivateAgent } from '#web/features/messaging/runs/privateRuns.ts';
import type { PrivateAgentRuns } from '#web/features/messaging/runs/usePrivateAgentRuns.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { focusWhenIdle } from '#web/shared/ui/focusWhenIdle.ts';
import { AgentNotices, AgentTarget } from './AgentBars.tsx';
import { AttachmentBar, ReplyBar, UploadBar } from './ComposerBars.tsx';
import { ComposerPane } from './ComposerPane.tsx';
import { ComposerToolbar } from './ComposerToolbar.tsx';
import type { Composer as ComposerController } from './composer.ts';
import { MentionList } from './MentionList.tsx';
import { typedMention, withMention } from './mentions.ts';
import type { Attaching } from './useAttaching.ts';
import { usePrivateInstruction } from './usePrivateInstruction.ts';

interface ComposerProps {
  readonly composer: ComposerController;
  readonly detail: ConversationDetail;
  readonly runs: PrivateAgentRuns;
  readonly attaching: Attaching;
  readonly mentionOpen: boolean;
  readonly onMentionOpen: (open: boolean) => void;
  readonly onSchedule: () => void;
  /** A message or an instruction is out. */
  readonly onSent: () => void;
  /** From the beginning, except where that would open a keyboard on the screen. */
  readonly takesFocus: boolean;
  readonly notify: (text: string) => void;
}

const longestText = 6_000;

export function Composer({
  composer,
  detail,
  runs,
  attaching,
  mentionOpen,
  onMentionOpen,
  onSchedule,
  onSent,
  takesFocus,
  notify,
}: ComposerProps) {
  const translate = useTranslate();
  const state = useController(composer);
  const { draft, sending, upload } = state;
  const { text, agent } = draft;
  const instruction = usePrivateInstruction(composer, runs, notify);
  const preferences = useAgentPreferences(currentUserId(), composer.conversationId, agent?.id ?? '', agent?.reasoningEffort);
  const [isDirectoryBusy, setDirectoryBusy] = useState(false);
  const field = useRef<HTMLTextAreaElement>(null);
  const mentions = useRef<HTMLDivElement>(null);

  const canChat = detail.canChat && !detail.readOnly;
  const canSend = (text.trim() !== '' || draft.attachment !== undefined) && !isDirectoryBusy && !sending && !upload && canChat;
  useEffect(() => composer.cancelUpload, [composer]);
  useEffect(() => {
    if (!takesFocus || !window.matchMedia('(hover: hover)').matches) return;
    field.current?.focus({ preventScroll: true });
    field.current?.setSelectionRange(longestText, longestText);
  }, [takesFocus]);
  useEffect(() => {
    if (draft.replyTo) field.current?.focus();
  }, [draft.replyTo]);

  async function send() {
    if (!canSend) return;
    // The next message may be begun before this one has arrived.
    focusField();
    if (mentionOpen && text.includes('@')) return composer.setError('请先从 @ 列表选择成员或智能体。');
    // An instruction that is meant for an agent alone must not reach the conversation.
    if (!agent && runs.agents.some(({ displayName }) => displayName && text.includes(`@${displayName}`))) {
      composer.setError('请从 @ 列表选择智能体后发送，指令仅自己可见。');
      return onMentionOpen(true);
    }
    if (agent) {
      // From now on the field is for everybody. Who goes on writing to the agent must not do so unawares.
      if (await instruction.send(preferences)) return onSent();
    } else if (await composer.send()) {
      onSent();
    }
    // For an agent the field was disabled meanwhile and has lost the focus.
    focusWhenIdle(field.current);
  }

  function write(written: string) {
    composer.edit({ text: written });
    onMentionOpen(typedMention(written) !== undefined);
  }

  function selectAgent(chosen: PrivateAgent) {
    instruction.clearFault();
    composer.selectAgent(chosen);
    closeMentions();
  }

  const focusField = () => field.current?.focus();

  function closeMentions() {
    onMentionOpen(false);
    focusField();
  }

  async function attach(file: File | undefined) {
    await attaching.attach(file);
    // The button was disabled meanwhile. What comes next is a word about the file, or Enter.
    focusWhenIdle(field.current);
  }

  function press(event: KeyboardEvent) {
    // Enter and Escape belong to the input method while it composes; 229 is how some of them tell.
    if (event.nativeEvent.isComposing || event.keyCode === 229) return;
    if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault();
      void send();
    } else if (event.key === 'Escape' && mentionOpen) {
      event.stopPropagation();
      onMentionOpen(false);
    } else if (mentionOpen && (event.key === 'ArrowDown' || event.key === 'ArrowUp')) {
      event.preventDefault();
      const names = mentions.current?.querySelectorAll('button');
      names?.[event.key === 'ArrowDown' ? 0 : names.length - 1]?.focus();
    }
  }

  function paste(event: ClipboardEvent<HTMLTextAreaElement>) {
    const { items, types } = event.clipboardData;
    const file = Array.from(items).find(({ kind }) => kind === 'file');
    // Cells of a spreadsheet bring a picture of themselves along.
    const isText = types.includes('text/plain') && types.includes('text/html');
    if (file && !isText) {
      event.preventDefault();
      return void attaching.attach(file.getAsFile());
    }
    const { selectionStart, selectionEnd } = event.currentTarget;
    const pasted = event.clipboardData.getData('text/plain').replaceAll('\r\n', '\n');
    // The field cuts off what is too long without a word.
    if (text.length - (selectionEnd - selectionStart) + pasted.length > longestText)
      composer.setError(`消息最多 ${longestText} 字，粘贴的内容没有全部放下，请分成几条发送。`);
  }

  const placeholder = detail.readOnly
    ? '当前会话为只读状态'
    : attaching.isDraggedOver
      ? '松手即可上传文件'
      : agent
        ? '输入给智能体的指令，仅自己可见…'
        : '输入消息，@ 选择成员或智能体…';

  return (
    <>
      <div className="messages-bars">
        <ReplyBar composer={composer} state={state} onRemoved={focusField} />
        <AgentNotices conversationId={composer.conversationId} agent={agent} runs={runs} instruction={instruction} />
        {agent && (
          <AgentTarget
            conversationId={composer.conversationId}
            agent={agent}
            preferences={preferences}
            sending={sending}
            onDirectoryBusy={setDirectoryBusy}
            onRemove={() => {
              instruction.clearFault();
              composer.edit({ agent: undefined, text: '' });
            }}
          />
        )}
        {runs.error && (
          <p className="messages-bar is-error" role="alert">
            {runs.error}
          </p>
        )}
        {mentionOpen && (
          <MentionList
            ref={mentions}
            detail={detail}
            agents={runs.mentionAgents}
            typed={typedMention(text) ?? ''}
            onAgent={selectAgent}
            onMember={(name) => {
              composer.edit({ text: withMention(text, name) });
              closeMentions();
            }}
            onClose={closeMentions}
          />
        )}
        <UploadBar composer={composer} state={state} />
        <AttachmentBar composer={composer} state={state} onRemoved={focusField} />
      </div>
      <ComposerPane>
        <textarea
          ref={field}
          rows={3}
          maxLength={longestText}
          aria-label={translate('消息内容')}
          placeholder={translate(placeholder)}
          value={text}
          disabled={!canChat || (sending && agent !== undefined)}
          data-track="pages/MessagesPage.textarea"
          onChange={({ target }) => write(target.value)}
          onKeyDown={press}
          onPaste={paste}
        />
        <ComposerToolbar
          length={text.length}
          longest={longestText}
          canChat={canChat}
          canAttach={canChat && !upload}
          canSchedule={canChat && !agent}
          canSend={canSend}
          busyText={sending ? (agent ? '正在处理…' : '正在读取回执') : ''}
          mentionOpen={mentionOpen}
          onMentionOpen={(open) => {
            onMentionOpen(open);
            focusField();
          }}
          onFile={attach}
          onSchedule={onSchedule}
          onSend={send}
        />
      </ComposerPane>
    </>
  );
}
