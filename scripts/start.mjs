/** Builds the client, serves it on this machine and opens its window. Ctrl-C ends all of it. */
import { spawnSync } from 'node:child_process';
import { giveUp, installPackages } from './install.mjs';
import { openWindow } from './window.mjs';

installPackages();
console.log('Building the window app');
const { status } = spawnSync('npx vite build --logLevel warn', { shell: true, stdio: 'inherit' });
if (status !== 0) giveUp('The window app cannot be built. The reason stands above.');

process.env.PORT ??= '5180';
const { register } = await import('tsx/esm/api');
register();
await import('../local-service/main.ts');
await openWindow(`http://127.0.0.1:${process.env.PORT}`);
