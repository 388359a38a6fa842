import { appChannel, appVersion } from '#web/buildSettings.ts';
import { newRequestId, readSessionValue } from '#web/shared/session/sessionStore.ts';

/** Which installation speaks. Every request and every batch of events says so. */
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
    // It serves this page alone.
  }
  return made;
}
