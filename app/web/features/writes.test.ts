import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';

const root = join(import.meta.dirname);
const readme = readFileSync(join(root, '../shared/README.md'), 'utf8');
const [, section = ''] = /^## `commands\/`(.*?)^\| module/ms.exec(readme) ?? [];
const kinds = [...section.matchAll(/\| `([\w/]+\.ts)` +\|/g)].map(([, module = '']) => module);
const named = [...section.matchAll(/`features\/([\w/.-]+)`/g)].map(([, path = '']) => path);

const textOf = (feature: string) =>
  readdirSync(join(root, feature), { recursive: true, encoding: 'utf8' })
    .filter((file) => /(?<!\.test)\.tsx?$/.test(file))
    .map((file) => readFileSync(join(root, feature, file), 'utf8'))
    .join('\n');

test('a feature that writes stands on a shared kind of write, or the list of kinds says why not', () => {
  const features = readdirSync(root, { withFileTypes: true }).flatMap((entry) => (entry.isDirectory() ? entry.name : []));
  const byHand = features.filter((feature) => {
    const text = textOf(feature);
    return /httpClient\s*\.(post|put|patch|delete)\b/.test(text) && !kinds.some((kind) => text.includes(`/${kind}'`));
  });
  expect(byHand.filter((feature) => !named.includes(`${feature}/`))).toEqual([]);
  expect([kinds.length > 5, byHand.length > 0, named.filter((path) => !existsSync(join(root, path)))]).toEqual([true, true, []]);
});

const web = join(root, '..');
const sources = new Map(
  readdirSync(web, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file))
    .map((file) => [file, readFileSync(join(web, file), 'utf8')]),
);

/** Finds in the service's records what became of a write without an answer. */
const looks = /\b(confirmWrite|unlessDone|createNewRecord)\(|twoSidedController\.ts'.*\bconfirms: |\basync find\(\)|\bfind: /s;

/** What these look for is a switch, a deletion or a step that is taken once, and tells nothing of what else was sent. */
const mereStates = [
  'agents/integrations/AssistantInstallationDetail.tsx',
  'agents/integrations/IntegrationConnectionList.tsx',
  'agents/local/localOperations.ts',
  'capability-publish/cards/cardController.ts',
  'cloud-fde/workspace/FdeReceptionQueue.tsx',
  'cloud-fde/workspace/workspaceController.ts',
  'community/postActions.ts',
  'contacts/contactSafety.ts',
  'contacts/contactsController.ts',
  'contacts/publisherContact.ts',
  'health/loop/HealthAssessmentPage.tsx',
  'health/loop/HealthScoreVisibilityCard.tsx',
  'health/plaza/plazaPublishing.ts',
  'messaging/AiConsentSection.tsx',
  'messaging/details/useRoleEditing.ts',
  'messaging/messages/PinBanner.tsx',
  'notifications/notificationController.ts',
  'profile/practice/practiceController.ts',
  'profile/settings/settingsController.ts',
];

test('where a lost write is looked for in the records, a test has offered what only resembles it', () => {
  const tried = new Set<string>();
  function addWithImports(file: string) {
    const text = sources.get(file);
    if (text === undefined || tried.has(file)) return;
    tried.add(file);
    for (const [, path = ''] of text.matchAll(/from '#web\/([^']+)'/g)) addWithImports(path);
    for (const [, path = ''] of text.matchAll(/from '(\.[^']+)'/g)) addWithImports(join(dirname(file), path));
  }
  for (const [file, text] of sources) if (/\.test\.tsx?$/.test(file) && text.includes('tryLookAlikes')) addWithImports(file);

  const looking = [...sources].flatMap(([file, text]) => (/^features.*(?<!\.test)\.tsx?$/.test(file) && looks.test(text) ? file : []));
  const untried = looking.filter((file) => !tried.has(file)).map((file) => file.slice('features/'.length));
  expect(looking.length).toBeGreaterThan(50);
  expect(untried.toSorted(), 'Try a new one with `tryLookAlikes`, as `walletController.test.ts` does').toEqual(mereStates);
});
