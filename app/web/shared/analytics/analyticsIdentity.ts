import { appChannel, appVersion } from '#web/buildSettings.ts';
import { newRequestId, readSessionValue } from '#web/shared/session/sessionStore.ts';

/** Names this installation. Every request and every batch of events carries it. */
export function analyticsIdentity() {
  anonymousId ||= keptAnonymousId();
  return { anonymousId, platform: 'web', channel: appChannel, appVersion };
}

const anonymousIdKey = 'dodozu_analytics_anonymous';
const anonymousIdForm = /^[A-Za-z0-9_-]{8,64}$/;
let anonymousId = '';

function keptAnonymousId(): string {
  const stored = readSessionValue(anonymousIdKey);
  if (stored && anonymousIdForm.test(stored)) return stored;
  const made = newRequestId();
  try {
    localStorage.setItem(anonymousIdKey, made);
  } catch {
    // Without storage the id lasts as long as the page.
  }
  return made;
}
