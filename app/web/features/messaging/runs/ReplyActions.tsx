/*
 * Offers what a run's state allows: copying, forwarding as it is or edited, cancelling, opening
 * the network settings. Draft, busy and error are not kept here but in the controller that
 * replyControllerOf gives for the run, and useController redraws the buttons when they change. A
 * click hands the controller the run and the callback to call, so the work can outlast this
 * component. The editor is open exactly as long as there is a draft.
 */
import { type Ref, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { isNetworkFault } from '#web/shared/connector/agentFlows.ts';
import { requestNetworkSettings } from '#web/shared/connector/userRequests.ts';
import { showToast } from '#web/shared/feedback/toasts.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { translate, useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { ConversationTime } from '#web/shared/ui/ConversationTime.tsx';
import { isUnderWay, type PrivateRun } from './privateRuns.ts';
import { replyControllerOf } from './replyController.ts';

export interface ReplyActionsProps {
  readonly run: PrivateRun;
  /** The run was changed here: its row has to be read again. */
  readonly onChanged: () => void;
  /** The reply now stands in the conversation too. */
  readonly onForwarded: () => void;
}

/** What the user can do with an agent's reply, and with the agent while it works. */
export function ReplyActions({ run, onChanged, onForwarded }: ReplyActionsProps) {
  const translate = useTranslate();
  // Looked up on each render and not created in state, so a row that is taken away and put back
  // finds its draft again.
  const controller = replyControllerOf(run);
  const { draft, busy, error } = useController(controller);
  const editor = useRef<HTMLTextAreaElement>(null);
  // A run that still has a liveRunId cannot be forwarded, even when its status is completed. Both
  // forwarding buttons follow this.
  const mayForward = !busy && !run.liveRunId;

  // Opens the editor, or returns to it. Only a missing draft is filled with the reply: one that
  // was typed, or emptied to '', stays as it is.
  function edit() {
    // The textarea exists only while there is a draft. Without flushSync it would not be mounted
    // yet on the next line, and the ref would still be null on the first press.
    flushSync(() => controller.write(draft ?? run.reply));
    editor.current?.focus();
  }

  return (
    <>
      <div className="tv-message-meta private-run-actions">
        <ConversationTime at={run.updateTime} />
        {run.reply && <CopyButton text={run.reply} label="复制回复" track="copy" />}
        {run.status === 'completed' && (
          <>
            <button
              type="button"
              disabled={!mayForward}
              data-track="features/messaging/ReplyActions.forward"
              onClick={() => controller.forward(run, run.reply, onForwarded)}
            >
              {translate('转发')}
            </button>
            <button type="button" disabled={!mayForward} data-track="features/messaging/ReplyActions.edit" onClick={edit}>
              {translate('编辑后转发')}
            </button>
          </>
        )}
        {isUnderWay(run) && (
          <button
            type="button"
            disabled={busy}
            data-track="features/messaging/ReplyActions.cancel"
            onClick={() => controller.cancel(run, onChanged)}
          >
            {translate('取消调用')}
          </button>
        )}
        {run.status === 'failed' && isNetworkFault(run.errorCode) && (
          <button type="button" data-track="features/messaging/ReplyActions.openNetworkSettings" onClick={openNetworkSettings}>
            {translate('网络设置')}
          </button>
        )}
        {(run.status === 'failed' || run.status === 'cancelled') && run.traceId && (
          <CopyButton text={run.traceId} label="复制追踪码" track="copyTrace" />
        )}
      </div>
      {error && (
        <p className="tv-error" role="alert">
          {error}
        </p>
      )}
      {draft !== undefined && (
        <ForwardEditor
          ref={editor}
          draft={draft}
          busy={busy}
          onChange={controller.write}
          onForward={() => controller.forward(run, draft, onForwarded)}
        />
      )}
    </>
  );
}

/** Where its user sees why Codex did not reach its model service, and can choose another way there. */
const openNetworkSettings = () =>
  requestNetworkSettings(new AbortController().signal).then(
    () => showToast(translate('网络设置已保存，可以重新连接本机。'), 'success'),
    (failure) => showToast(translate(failureText(failure, ''))),
  );

interface ForwardEditorProps {
  readonly draft: string;
  /**
   * Keeps a second forward from starting, and the draft from being given up, while a request is
   * under way.
   */
  readonly busy: boolean;
  /** Without a text the user gives up. */
  readonly onChange: (draft: string | undefined) => void;
  /**
   * Takes no text: the parent forwards the draft that it passed in.
   */
  readonly onForward: () => void;
  readonly ref: Ref<HTMLTextAreaElement>;
}

/**
 * Given to the textarea as maxLength, which counts UTF-16 units and limits what the user types or
 * pastes.
 */
const longestMessage = 6_000;

/**
 * Holds no text of its own: each keystroke goes to the controller and comes back as draft.
 * Emptying the field gives '', which keeps the editor open with confirming disabled, as does a
 * draft of nothing but spaces. The cancel button sends undefined, which closes it.
 */
function ForwardEditor({ draft, busy, onChange, onForward, ref }: ForwardEditorProps) {
  const translate = useTranslate();
  return (
    <div className="private-run-editor">
      <label className="tv-field">
        <span className="tv-label">{translate('编辑后转发到当前会话')}</span>
        <textarea
          ref={ref}
          className="tv-input"
          rows={4}
          maxLength={longestMessage}
          value={draft}
          data-track="features/messaging/ReplyActions.textarea"
          onChange={({ target }) => onChange(target.value)}
        />
      </label>
      <div className="tv-buttons">
        <button
          className="tv-button is-small is-primary"
          type="button"
          disabled={busy || !draft.trim()}
          aria-busy={busy}
          data-track="features/messaging/ReplyActions.forward.2"
          onClick={onForward}
        >
          {translate('确认转发')}
        </button>
        <button
          className="tv-button is-small"
          type="button"
          disabled={busy}
          data-track="features/messaging/ReplyActions.onChange"
          onClick={() => onChange(undefined)}
        >
          {translate('取消')}
        </button>
      </div>
    </div>
  );
}

/**
 * How long the button says that the text was copied.
 */
const copiedMs = 1_600;

interface CopyButtonProps {
  readonly text: string;
  /**
   * Handed over untranslated, since the button translates it when it is drawn.
   */
  readonly label: string;
  /**
   * The last part of the data-track value, which tells the copy buttons apart.
   */
  readonly track: string;
}

function CopyButton({ text, label, track }: CopyButtonProps) {
  const translate = useTranslate();
  const [isCopied, setCopied] = useState(false);
  // Sets the label back after copiedMs, and drops the timer if the button goes first. Pressing
  // again in the meantime changes no state, so the time still runs from the first press.
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setCopied(false), copiedMs);
    return () => clearTimeout(timer);
  }, [isCopied]);

  // The label changes after the clipboard has taken the text. If the browser refuses, the click
  // handler swallows the rejection and the label stays as it was.
  const copy = async () => {
    await navigator.clipboard.writeText(text);
    setCopied(true);
  };
  return (
    <button type="button" data-track={`features/messaging/ReplyActions.${track}`} onClick={() => copy().catch(() => undefined)}>
      {translate(isCopied ? '已复制' : label)}
    </button>
  );
}
