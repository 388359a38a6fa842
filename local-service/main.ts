import { existsSync } from 'node:fs';
import { demoUsers } from './demoUsers.ts';
import { openLocalService } from './server.ts';

/** Runs the service with its demo: `tsx local-service/main.ts [folder of the built window app]`, port from PORT. */
const port = Number(process.env.PORT ?? 5180);
const webFiles = process.argv[2] ?? 'dist/web';

try {
  const { url } = await openLocalService({ port, webFiles: existsSync(webFiles) ? webFiles : undefined, demo: true });
  console.log(`The service runs at ${url}. Demo accounts:`);
  for (const { profile, mobile, password } of Object.values(demoUsers)) console.log(`  ${profile.nickname}\t${mobile}\t${password}`);
} catch (error) {
  if (!(error instanceof Error && 'code' in error && error.code === 'EADDRINUSE')) throw error;
  console.error(`Port ${port} is in use. Set PORT to a free one.`);
  // The demo has begun, and its timers would go on.
  process.exit(1);
}
