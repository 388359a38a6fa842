import type { SavedMessage } from '#web/features/messaging/imRecords.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { ignoringDoubleClicks } from '#web/shared/ui/ignoringDoubleClicks.ts';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { ModalFrame, trackOf } from './ModalFrame.tsx';

interface SavedMessagesDialogProps {
  readonly items: readonly SavedMessage[];
  readonly loading: boolean;
  /** One of them is being taken out. */
  readonly removing: boolean;
  readonly error: string;
  readonly onJump: (message: SavedMessage) => void;
  readonly onRemove: (conversationId: string, messageId: string) => void;
  readonly onClose: () => void;
}

export function SavedMessagesDialog({ items, loading, removing, error, onJump, onRemove, onClose }: SavedMessagesDialogProps) {
  const translate = useTranslate();
  return (
    <ModalFrame
      title={translate('收藏与稍后处理')}
      description={translate('收藏项来自服务端，跳转后会定位到原会话中的该条消息。')}
      onClose={onClose}
    >
      <div className="tv-dialog-body">
        <Notice tone="error" text={error} />
        {items.length > 0 && (
          <ul className="tv-rows">
            {items.map((item) => (
              <li key={`${item.conversationId}:${item.messageId}`} className="tv-row">
                <button
                  className="tv-row-main"
                  type="button"
                  data-track={trackOf('SavedMessagesDialog.onJump')}
                  onClick={() => onJump(item)}
                >
                  <small className="tv-cut">
                    {item.conversationTitle}
                    {item.later && ` · ${translate('稍后处理')}`}
                  </small>
                  <span className="tv-clamp">{item.content}</span>
                </button>
                <button
                  className="tv-button is-quiet is-small tv-row-end"
                  type="button"
                  disabled={removing}
                  data-track={trackOf('SavedMessagesDialog.onRemove')}
                  onClick={ignoringDoubleClicks(() => onRemove(item.conversationId, item.messageId))}
                >
                  {translate('取消收藏')}
                </button>
              </li>
            ))}
          </ul>
        )}
        {items.length === 0 && loading && <LoadingSkeleton variant="rows" text="正在读取收藏" />}
        {items.length === 0 && !loading && !error && (
          <p className="tv-muted" role="status">
            {translate('还没有收藏任何消息')}
          </p>
        )}
      </div>
      <footer className="tv-dialog-foot">
        <button className="tv-button" type="button" data-track={trackOf('SavedMessagesDialog.onClose')} onClick={onClose}>
          {translate('关闭')}
        </button>
      </footer>
    </ModalFrame>
  );
}
