import type { CapabilityPublishSession } from '#web/features/capability-publish/capabilityRecords.ts';

/** What the assistant says beside its words: quick answers, and how the draft would fare in its review. The newest counts. */
export function guidanceOf({ dynamicChips, readiness, messages }: CapabilityPublishSession) {
  const chips = dynamicChips.length > 0 ? dynamicChips : messages.findLast((message) => message.dynamicChips.length > 0)?.dynamicChips;
  return { chips: chips ?? [], readiness: readiness ?? messages.findLast((message) => message.readiness)?.readiness };
}
