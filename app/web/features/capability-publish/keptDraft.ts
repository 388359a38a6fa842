import { asRecord, pickText } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import type { Draft } from '#web/shared/publish/publishState.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { blankCapabilityDraft, type CapabilityPublishSnapshot, normalizeCapabilitySnapshot } from './capabilityForm.ts';

type CapabilityDraft = Draft<CapabilityPublishSnapshot, string>;

const nothingTyped: CapabilityDraft = {
  form: blankCapabilityDraft,
  stored: blankCapabilityDraft,
  revision: undefined,
  prompt: '',
  sent: undefined,
};

/**
 * What is typed but not saved waits in this window, though the page was left or reloaded by mistake. Each conversation has its own, and
 * so has a card that has none yet: what was typed for one must not get into another. Files have to be picked anew.
 */
export function createKeptDraft() {
  const recordOf = (sessionId: BusinessId | '') =>
    storedRecord('session', `telvaro-text-v1:${currentUserId()}:capability:${sessionId}`, toDraft);
  let record: ReturnType<typeof recordOf> | undefined;
  return {
    /** Nothing, until it is known which card is shown: then `open` gives it. */
    read: () => undefined,
    write: (draft: CapabilityDraft) => record?.write(draft) ?? true,
    remove: () => record?.remove() ?? true,
    open(sessionId: BusinessId | ''): CapabilityDraft {
      record = recordOf(sessionId);
      return record.read() ?? nothingTyped;
    },
    /** The new card has got a conversation. */
    moveTo(sessionId: BusinessId) {
      const draft = record?.read();
      record?.remove();
      record = recordOf(sessionId);
      if (draft) record.write(draft);
    },
  };
}

function toDraft(value: unknown): CapabilityDraft | undefined {
  const row = asRecord(value);
  const sent = asRecord(row?.sent);
  return (
    row && {
      form: normalizeCapabilitySnapshot(row.form),
      stored: normalizeCapabilitySnapshot(row.stored),
      revision: pickText(row, 'revision') || undefined,
      prompt: typeof row.prompt === 'string' ? row.prompt : '',
      sent: sent && { kind: pickText(sent, 'kind'), form: normalizeCapabilitySnapshot(sent.form), revision: pickText(sent, 'revision') },
    }
  );
}
