import { useState } from 'react';
import { AiConversationReply } from '#web/features/ai-publish/AiPublishMessages.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import './PlanText.css';

/** Longer than this, a plan would push what is asked about it out of view. */
const longestUnfolded = 400;

export function PlanText({ text }: { readonly text: string }) {
  const translate = useTranslate();
  const [isOpen, setOpen] = useState(false);
  if (text.length <= longestUnfolded) return <AiConversationReply text={text} />;
  return (
    <>
      <div className={isOpen ? undefined : 'plan-text-fold'}>
        <AiConversationReply text={text} />
      </div>
      <button
        className="tv-button is-link is-small"
        type="button"
        aria-expanded={isOpen}
        data-track="features/task-publish/TaskChatDecisions.setOpen"
        onClick={() => setOpen(!isOpen)}
      >
        {translate(isOpen ? '收起全文' : '展开全文')}
      </button>
    </>
  );
}
