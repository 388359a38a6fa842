import { AiPublishReadinessCard } from '#web/features/ai-publish/AiPublishReadinessCard.tsx';
import { TalkMessage } from '#web/features/ai-publish/TalkMessage.tsx';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { assistant, quickEditWords } from './assistantWords.ts';
import { isOpen, readinessIn } from './composerState.ts';
import type { ComposerTools } from './composerTools.ts';
import { labelIn, track } from './labels.ts';
import { communityPostLimits, postTypeLabels, visibilities } from './postForm.ts';

const longestSummary = 60;

/** How the post would fare in its review, and what it comes down to. */
export function PostReadiness({ controller }: Pick<ComposerTools, 'controller'>) {
  const translate = useTranslate();
  const state = useController(controller);
  const { session, form } = state;
  const { postType, visibility, content } = form;
  const readiness = readinessIn(state);
  if (!readiness && !session?.messages.length && !content.trim()) return null;
  const tell = (words: string) => controller.sendTurn(words, { immediate: true, applySnapshot: true });
  const isLong = content.length > longestSummary;
  return (
    <TalkMessage assistant={assistant}>
      <div className="tv-panels">
        <AiPublishReadinessCard
          compact
          title="发帖就绪与合规预检"
          talkId={session?.sessionId}
          readiness={readiness}
          disabled={!isOpen(state)}
          fields={[
            {
              key: 'postType',
              label: '帖子类型',
              value: translate(labelIn(postTypeLabels, postType)),
              placeholder: '文字 / 图片 / 视频 / 任务 / 能力',
            },
            {
              key: 'visibility',
              label: '可见范围',
              value: translate(visibilities.find(({ value }) => value === visibility)?.label ?? visibility),
              placeholder: '公开 / 好友可见 / 协作者可见',
            },
            {
              key: 'content',
              label: '正文摘要',
              value: isLong ? `${content.slice(0, longestSummary)}…` : content,
              wholeText: content,
              placeholder: '直接输入新的正文内容',
            },
          ]}
          onQuickEdit={({ key }, value) => {
            // The body is its author's own: it changes though the assistant may not take it in.
            if (key === 'content') controller.edit({ content: value });
            const words = `${quickEditWords[key]}${value}`;
            if (words.length <= communityPostLimits.prompt) void tell(words);
          }}
          onApplySuggestion={tell}
        >
          <div>
            <CommandButton
              look="is-small"
              text="刷新预检"
              disabled={!isOpen(state)}
              track={`${track}.button.10`}
              onPress={controller.runPrecheck}
            />
          </div>
        </AiPublishReadinessCard>
      </div>
    </TalkMessage>
  );
}
