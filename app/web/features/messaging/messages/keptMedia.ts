import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { fetchAttachmentBlob, useObjectUrl } from '#web/shared/files/attachmentFetch.ts';
import { cachedForAccount } from '#web/shared/session/accountCache.ts';

/**
 * A film or a recording as an address that a player takes. It is fetched once the user wants to play it, and kept:
 * scrolled out of view and back, it is there at once.
 */
export function useKeptMedia(path: string, isWanted: boolean) {
  const fetchWanted = async () => (isWanted ? await fetchAttachmentBlob(path) : undefined);
  const { data, error, refresh } = useLatestRead(
    () => cachedForAccount(`played:${path}`, fetchWanted, isWanted ? Number.POSITIVE_INFINITY : 0),
    [path, isWanted],
    { fallback: '附件加载失败' },
  );
  return { url: useObjectUrl(data), error, retry: refresh };
}
