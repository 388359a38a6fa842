import { pickText, type Row } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';

/** The path with the conversation that is shown there, if it is known. */
export const publishAddress = (path: string, sessionId: BusinessId | ''): string =>
  sessionId ? `${path}?sessionId=${encodeURIComponent(sessionId)}` : path;

/** Names the editor while its address changes. It travels with every link inside of it. */
export const capabilityEditorKey = (entry: Row, addressedId: BusinessId | ''): string =>
  pickText(entry, 'capabilityEditorKey') || `capability:${addressedId || 'active'}`;
