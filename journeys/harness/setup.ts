import { execSync } from 'node:child_process';
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';

const source = 'app/web';
const lastChange = (path: string) => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;

/** Journeys run what was built, so the window app is built again when its source has changed since. */
export default function setup(): void {
  const changes = ['.', ...readdirSync(source, { recursive: true, encoding: 'utf8' })].map((path) => lastChange(join(source, path)));
  if (Math.max(...changes) < lastChange('dist/web/index.html')) return;
  execSync('npx vite build --logLevel warn', { stdio: 'inherit', env: { ...process.env, NODE_ENV: 'production' } });
}
