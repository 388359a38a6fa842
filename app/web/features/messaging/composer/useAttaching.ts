import { type DragEvent, useState } from 'react';
import { useIsMounted } from '#web/shared/async/useIsMounted.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import type { Composer } from './composerController.ts';

export type Attaching = ReturnType<typeof useAttaching>;

/** Attaches files to the message that is being written, also those that are dropped on the conversation. */
export function useAttaching(composer: Composer, canChat: boolean, notify: (text: string) => void) {
  const translate = useTranslate();
  const [isDraggedOver, setDraggedOver] = useState(false);

  const isShown = useIsMounted();

  async function attach(files: readonly File[]) {
    if (files.length === 0 || !canChat) return;
    const names = await composer.attach(files);
    // Who has gone on to another conversation would look for the files there.
    if (names.length > 0 && isShown.current) notify(`${names.join('、')} ${translate('已就绪，可以发送')}`);
  }

  const hasFiles = (event: DragEvent) => event.dataTransfer.types.includes('Files');
  const dropTarget = {
    onDragOver(event: DragEvent) {
      if (!hasFiles(event)) return;
      event.preventDefault();
      setDraggedOver(true);
    },
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      // Still over another part of the conversation.
      if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setDraggedOver(false);
    },
    onDrop(event: DragEvent) {
      if (!hasFiles(event)) return;
      event.preventDefault();
      setDraggedOver(false);
      // A picture of the conversation can be dragged too, often by mistake.
      const origin = event.dataTransfer.getData('text/uri-list');
      if (!Array.from(document.images).some(({ src }) => src === origin)) void attach(Array.from(event.dataTransfer.files));
    },
  };
  return { attach, isDraggedOver, dropTarget };
}
