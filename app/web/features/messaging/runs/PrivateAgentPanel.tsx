/*
 * Draws one half of a private run as a message: what the user asked, or the agent's answer with
 * its actions. A reply passes through states that the run alone decides: while it is under way a
 * ticking Progress stands below the text so far, and afterwards the text, or the status in words
 * if there is none. Reply hands the run and both callbacks on to ReplyActions and changes nothing
 * itself.
 */
import { Bot } from 'lucide-react';
import { useDeferredValue, useEffect, useState } from 'react';
import { OwnAvatar } from '#web/features/auth/OwnAvatar.tsx';
import { ImageAttachmentPreview } from '#web/shared/files/ImageAttachmentPreview.tsx';
import { parseServiceTime } from '#web/shared/format/serviceTime.ts';
import { stateInWords } from '#web/shared/format/statusLabels.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { RichText } from '#web/shared/ui/RichText.tsx';
import { AgentArtifactCard } from './AgentArtifactCard.tsx';
import { isUnderWay, type PrivateRun, runStatusLabels } from './privateRuns.ts';
import { ReplyActions, type ReplyActionsProps } from './ReplyActions.tsx';
import './PrivateAgentPanel.css';

interface PrivateAgentPanelProps extends ReplyActionsProps {
  readonly part: 'instruction' | 'reply';
}

/** One part of a private run. It must not be taken for something that others see. */
export const PrivateAgentPanel = ({ part, ...panel }: PrivateAgentPanelProps) =>
  part === 'instruction' ? <Instruction run={panel.run} /> : <Reply {...panel} />;

function Instruction({ run }: { readonly run: PrivateRun }) {
  const translate = useTranslate();
  return (
    <article className="tv-message is-mine private-run">
      <OwnAvatar />
      <span className="tv-message-name">
        {translate('你')} · {translate('仅自己可见')}
      </span>
      <div className="tv-bubble">
        {run.imageAttachmentId && <ImageAttachmentPreview attachmentId={run.imageAttachmentId} />}
        <p>
          @{run.agentName} {run.instruction}
        </p>
      </div>
    </article>
  );
}

/**
 * Artifact cards are held back while the run has a liveRunId. Such a run shows its stage text
 * below the reply once it is no longer under way.
 */
function Reply({ run, onChanged, onForwarded }: ReplyActionsProps) {
  const translate = useTranslate();
  // A long reply that is being written is drawn as often as there is time for it.
  const reply = useDeferredValue(run.reply);
  const underWay = isUnderWay(run);
  // Keeps the answer of the first render. A run that was under way then stays a live region after
  // it ends, so its text is announced, while one that was already finished when the conversation
  // was opened stays silent.
  const [isAwaited] = useState(underWay);
  return (
    <article className="tv-message private-run" aria-busy={underWay}>
      <span className="tv-avatar" aria-hidden="true">
        <Bot className="tv-icon" />
      </span>
      <span className="tv-message-name">
        {run.agentName} · {translate('仅自己可见')}
      </span>
      {/* The list around it is silent. A reply that is waited for is read out once it is whole. */}
      <div className="tv-bubble" aria-live={isAwaited ? 'polite' : undefined}>
        {reply && <RichText text={reply} />}
        {!reply && !underWay && <p>{translate(runStatusLabels[run.status] ?? stateInWords(run.status))}</p>}
        {underWay && <Progress run={run} />}
        {run.liveRunId && !underWay && run.stageText && <small>{translate(run.stageText)}</small>}
        {!run.liveRunId &&
          run.artifacts.map((artifact) => <AgentArtifactCard key={artifact.attachmentId} runId={run.id} artifact={artifact} />)}
      </div>
      <ReplyActions run={run} onChanged={onChanged} onForwarded={onForwarded} />
    </article>
  );
}

/**
 * The time is shown in tenths of a second but moves on in steps of this length.
 */
const clockMs = 500;

function Progress({ run }: { readonly run: PrivateRun }) {
  const translate = useTranslate();
  // Date.now is passed, not called, so React calls it once for the first value.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), clockMs);
    return () => clearInterval(timer);
  }, []);
  // A create time that cannot be read counts as now and gives 0.0s, and one ahead of this
  // computer's clock is held at 0. One that lies 12,340 ms back shows as 12.3s.
  const seconds = Math.max(0, now - (parseServiceTime(run.createTime) || now)) / 1_000;
  return (
    <p className="private-run-progress">
      <span className="tv-spinner" role="img" aria-label={translate('智能体处理中')} />
      {translate(run.stageText || runStatusLabels[run.status] || '正在处理')}
      <span className="tv-number" aria-hidden="true">
        {seconds.toFixed(1)}s
      </span>
    </p>
  );
}
