import type { Page } from 'playwright-core';
import type { User } from '#local-service/core/users.ts';
import type { LocalService } from '#local-service/server.ts';
import { signIn } from '#local-service/testClient.ts';

interface Fixtures {
  readonly service: LocalService;
  readonly openWindow: (path?: string) => Promise<Page>;
}

/** Opens a window of somebody who has signed in before. */
export async function openSignedIn({ service, openWindow }: Fixtures, user: User, path: string): Promise<Page> {
  const { accessToken, refreshToken } = await signIn(service, user);
  const page = await openWindow('/login');
  await page.evaluate((session) => Object.assign(localStorage, session), {
    telvaro_access_token: accessToken,
    telvaro_refresh_token: refreshToken,
    telvaro_user_id: String(user.id),
  });
  await page.goto(path);
  return page;
}
