import { Component, type ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { RichText } from '#web/shared/ui/RichText.tsx';
import { type ConversationMessage, checkMessagesSnapshot } from './conversation.ts';
import { TalkMessage } from './TalkMessage.tsx';
import './AssistantTalk.css';

interface AiPublishMessagesProps {
  readonly messages: readonly ConversationMessage[];
  readonly assistant?: string;
}

/** The talk with a publish assistant. What comes after it stands beside it, in the same `message-scroll`. */
export function AiPublishMessages({ messages, assistant = '发布助手' }: AiPublishMessagesProps) {
  const translate = useTranslate();
  if (!isSound(messages)) return <Notice tone="error" text={translate('对话数据暂时无法显示，请重新读取。')} />;
  return (
    <section className="publish-talk" role="log" aria-label={translate('发布对话')} aria-live="polite" aria-relevant="additions text">
      {messages.map(({ id, role, content, isHeard }, at) => (
        <TalkMessage
          key={id}
          assistant={role === 'assistant' ? assistant : undefined}
          follows={messages[at - 1]?.role === role}
          isFollowed={messages[at + 1]?.role === role}
          isHeard={isHeard}
        >
          <div className="tv-bubble">
            <AiConversationReply text={content} />
          </div>
        </TalkMessage>
      ))}
    </section>
  );
}

function isSound(messages: readonly ConversationMessage[]): boolean {
  try {
    checkMessagesSnapshot(messages);
    return true;
  } catch {
    return false;
  }
}

/** What an assistant or a user has written, as Markdown. */
export function AiConversationReply({ text }: { readonly text: string }) {
  return (
    <PlainWhenBroken key={text} plain={<p className="tv-lines">{text}</p>}>
      <RichText text={text} track="features/ai-publish/AiPublishMessages" />
    </PlainWhenBroken>
  );
}

/** One text that cannot be drawn must not take the whole talk from the screen. */
class PlainWhenBroken extends Component<{ readonly plain: ReactNode; readonly children: ReactNode }, { readonly isBroken: boolean }> {
  override state = { isBroken: false };

  static getDerivedStateFromError = () => ({ isBroken: true });

  override render(): ReactNode {
    return this.state.isBroken ? this.props.plain : this.props.children;
  }
}
