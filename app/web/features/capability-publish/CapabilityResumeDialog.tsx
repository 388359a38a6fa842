import { useEffect, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { PublishEntryPrompt } from '#web/features/ai-publish/PublishEntryPrompt.tsx';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useIsLate } from '#web/shared/async/useIsLate.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { capabilityConversationApi as api } from './capabilityConversationApi.ts';
import { normalizeCapabilitySnapshot } from './capabilityForm.ts';
import { type CapabilityPublishSession, capabilityConversationHasContent } from './capabilityRecords.ts';
import { publishAddress } from './publishAddress.ts';

const chat = '/capabilities/publish/chat';
/** Where there is nothing to ask, the answer comes before the question is drawn. */
const patienceMs = 400;

/** Asks whether to go on with the card that the account has begun. Without one the assistant opens at once. */
export function CapabilityResumeDialog({ onClose }: { readonly onClose: () => void }) {
  const translate = useTranslate();
  const navigate = useNavigate();
  const { data, isReading, error, refresh } = useLatestRead((signal) => api.getActive({ signal }), [], {
    fallback: '读取上次发布进度失败',
  });
  const [isChoosing, setChoosing] = useState(false);
  const [failure, setFailure] = useState('');
  const isLate = useIsLate(patienceMs);
  const isStillWanted = useIsStillWanted();
  const begun = capabilityConversationHasContent(data) ? data : undefined;

  const hasNothing = !isReading && !error && !begun;
  useEffect(() => {
    if (!hasNothing) return;
    navigate(chat);
    onClose();
  }, [hasNothing, navigate, onClose]);

  async function choose(take: () => Promise<CapabilityPublishSession>) {
    setChoosing(true);
    try {
      const { sessionId } = await take();
      if (!isStillWanted()) return;
      if (!sessionId) throw new Error('未能确认发布会话，请重新读取。');
      navigate(publishAddress(chat, sessionId));
      onClose();
    } catch (thrown) {
      // Nobody knows whether there is a new conversation: it is looked up before anything else is chosen.
      setFailure(failureText(thrown, '重新发起结果待核对，请重新读取。'));
    }
    setChoosing(false);
  }
  const restart = ({ sessionId, publishRevision, capabilityId }: CapabilityPublishSession) =>
    api.start({
      resume: false,
      expectedActiveSessionId: sessionId,
      expectedRevision: publishRevision,
      replaceUnsaved: capabilityId === '',
    });
  const read = () => {
    setFailure('');
    refresh();
  };

  if (hasNothing || (isReading && !isLate)) return null;
  const isKnown = begun !== undefined && !isReading && !error && !failure;
  return (
    <PublishEntryPrompt
      phase={isKnown ? 'choice' : 'reading'}
      titles={{ reading: '继续上次，还是重新发起？' }}
      busy={isReading || isChoosing}
      error={error || failure}
      subject={isKnown ? normalizeCapabilitySnapshot(begun.snapshot).capabilityName || translate('上次的能力卡发布对话') : undefined}
      progress={isReading ? '正在读取上次的发布进度…' : isChoosing ? '正在创建新的发布会话，请稍候…' : ''}
      track="features/capability-publish/CapabilityResumeDialog"
      onClose={onClose}
      onContinue={() => begun && choose(async () => begun)}
      onRestart={() => begun && choose(() => restart(begun))}
      onRead={read}
    >
      {isKnown && (
        <Facts
          look="is-rows"
          items={[
            { label: '继续上次', value: translate('保留已填写内容和聊天记录') },
            {
              label: '重新发起',
              value: translate(
                begun.capabilityId ? '开启新对话，已保存的能力卡可在我的能力卡中继续编辑' : '开启新对话，未保存成能力卡的旧草稿将放弃',
              ),
            },
          ]}
        />
      )}
    </PublishEntryPrompt>
  );
}

/** Whoever has closed the dialog or gone elsewhere is not called back. */
function useIsStillWanted(): () => boolean {
  const path = useRef(window.location.pathname);
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  return () => isOpen.current && window.location.pathname === path.current;
}
