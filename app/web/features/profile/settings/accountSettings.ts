import { isPhoneDiscoverable } from '#web/shared/account/userApi.ts';
import { pickFlag, pickText, type Row } from '#web/shared/api/answerReaders.ts';

/** The preferences that the service keeps for the account, as far as this page changes them. */
export type AccountSettings = ReturnType<typeof toAccountSettings>;

export const timezones = ['Asia/Shanghai', 'Asia/Hong_Kong', 'Asia/Tokyo', 'Asia/Singapore', 'UTC'];

export const toAccountSettings = (row: Row) => ({
  notifyEnabled: pickFlag(row, 'notifyEnabled') ?? true,
  soundEnabled: pickFlag(row, 'soundEnabled') ?? true,
  phoneDiscoverable: isPhoneDiscoverable(row),
  timezone: pickText(row, 'timezone') || 'Asia/Shanghai',
});

const names = ['notifyEnabled', 'soundEnabled', 'phoneDiscoverable', 'timezone'] as const;

/** Which of them differ. */
export const changesOf = (one: AccountSettings, other: AccountSettings) => names.filter((name) => one[name] !== other[name]);

/** Whether others find the user by phone goes out only when the user has changed it. */
export const settingsBody = (edited: AccountSettings, saved: AccountSettings) => ({
  notifyEnabled: Number(edited.notifyEnabled),
  soundEnabled: Number(edited.soundEnabled),
  timezone: edited.timezone,
  ...(edited.phoneDiscoverable !== saved.phoneDiscoverable && { phoneDiscoverable: edited.phoneDiscoverable }),
});
