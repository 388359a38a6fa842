import { existsSync } from 'node:fs';
import { demoNote } from './demoNote.ts';
import { demoSituations } from './demoUsers.ts';
import { openLocalService } from './server.ts';

/** Runs the service with its demo: `tsx local-service/main.ts [folder of the built window app]`, port from PORT. */
const port = Number(process.env.PORT ?? 5180);
const webFiles = process.argv[2] ?? 'dist/web';

try {
  const files = existsSync(webFiles) ? { webFiles, pageNote: demoNote } : {};
  const { url } = await openLocalService({ port, demo: true, ...files });
  console.log(`The service runs at ${url}. Demo accounts, and what each is in the middle of:`);
  for (const [{ profile, mobile, password }, situation] of demoSituations)
    console.log(`  ${profile.nickname.padEnd(3, '　')}  ${mobile}  ${password.padEnd(11)}  ${situation}`);
} catch (error) {
  if (!(error instanceof Error && 'code' in error && error.code === 'EADDRINUSE')) throw error;
  console.error(`Port ${port} is in use. Set PORT to a free one.`);
  // The demo has begun, and its timers would go on.
  process.exit(1);
}
