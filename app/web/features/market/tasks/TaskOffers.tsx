/*
 * Draws a grid of task cards and, over it, a dialog about the publisher of one of them. A card
 * leads to the page of its task; where `onPreview` is given, it also leads to that dialog or
 * straight into a conversation with the publisher. Cards and dialog share `openTask` and
 * `communicate`, so one flag holds back a second contact from either place.
 */
import { memo, useState } from 'react';
import { useNavigate } from 'react-router';
import { contactTaskPublisher } from '#web/features/contacts/contactTaskPublisher.ts';
import type { TaskCatalogCard } from '#web/live/catalog/taskCard.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { WaitingNote } from '#web/shared/ui/WaitingNote.tsx';
import { PublisherDialog } from './PublisherDialog.tsx';
import type { PublishedTaskCard } from './publishedTasks.ts';
import { TaskMarketCard } from './TaskMarketCard.tsx';

/**
 * Both properties should keep their identity between two renders of the parent, or `memo` below
 * has no effect.
 */
interface TaskOffersProps {
  /**
   * A published card has all that a catalogue card has and more, so both go through the same
   * handlers.
   */
  readonly rows: readonly (TaskCatalogCard | PublishedTaskCard)[];
  /** Left out for the user's own tasks, which lead to no publisher. */
  readonly onPreview?: (label: string) => void;
}

/** Cards of tasks. They are not drawn again while somebody types above them. */
export const TaskOffers = memo(function TaskOffers({ rows, onPreview }: TaskOffersProps) {
  const translate = useTranslate();
  const navigate = useNavigate();
  // The card whose publisher the dialog shows; undefined keeps it closed.
  const [shown, setShown] = useState<TaskCatalogCard>();
  // Encoded, a key such as `a/b` becomes `a%2Fb` and stays one segment of the path.
  const openTask = ({ key }: TaskCatalogCard) => navigate(`/tasks/${encodeURIComponent(key)}`);
  const [isContacting, setContacting] = useState(false);
  // Without `onPreview` the cards get no publisher actions, so neither this nor the dialog can be
  // reached.
  const communicate = ({ key, publisher }: TaskCatalogCard) => {
    // While one contact is on its way, a further press does nothing.
    if (isContacting) return;
    setContacting(true);
    void contactTaskPublisher(publisher.key, key)
      .catch((failure: Error) => {
        // The page tells of the failure, where a dialog would cover it.
        setShown(undefined);
        onPreview?.(`错误：${failure.message}`);
      })
      .finally(() => setContacting(false));
  };
  return (
    <>
      {isContacting && <WaitingNote text={translate('正在打开会话…')} />}
      <div className="tv-grid">
        {rows.map((item) => (
          <TaskMarketCard
            key={item.key}
            item={item}
            onTask={() => openTask(item)}
            publisherActions={onPreview && { onPublisher: () => setShown(item), onCommunicate: () => communicate(item) }}
          />
        ))}
      </div>
      {shown && (
        <PublisherDialog
          publisher={shown.publisher}
          onCommunicate={() => communicate(shown)}
          onTask={() => openTask(shown)}
          onClose={() => setShown(undefined)}
        />
      )}
    </>
  );
});
