import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { RequestError } from '#web/shared/api/requestError.ts';
import { onToast } from '#web/shared/feedback/toasts.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { createNativePayment } from '#web/shared/payment/nativePayment.ts';
import { createPublishController } from '#web/shared/publish/publishController.ts';
import { initialPublishState, type PublishTexts } from '#web/shared/publish/publishState.ts';
import { clearSession, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { createCommandJournal } from './commandJournal.ts';
import { confirmWrite } from './confirmWrite.ts';
import { createControllerFrame } from './controllerFrame.ts';
import { createDurableCommand, type KeptCommand, tellBy } from './durableCommand.ts';
import { createNewRecord } from './newRecord.ts';
import { createRecordController } from './recordController.ts';
import { createWrites } from './runOperation.ts';
import { sendOnce } from './sendOnce.ts';
import { storedRecord } from './storedRecord.ts';
import { createTwoSidedController } from './twoSidedController.ts';

/** Takes a write, and counts how many it has taken. */
interface Service {
  readonly send: () => Promise<void>;
  readonly count: () => number;
}

interface Page {
  getState(): object;
  subscribe(listener: () => void): () => void;
  press(): Promise<unknown>;
}

const done = '已提交';

/** One write that a feature makes, and how its page says what became of it. */
function openWrites(write: () => Promise<unknown>): Page {
  const frame = createControllerFrame({ initial: { busy: false, notice: '', error: '' } });
  const perform = createWrites(frame, { setRunning: (busy) => frame.set({ busy }), setError: (error) => frame.set({ error }) });
  const press = () =>
    perform(async () => {
      await write();
      frame.set({ notice: done });
      return done;
    }, '失败');
  return { ...frame, press };
}

function openRecordController({ send }: Service, said: string): Page {
  const controller = createRecordController({ read: async () => ({}), fallback: '' });
  return { ...controller, press: () => controller.perform({ name: 'press', content: '', send, done: () => said, refused: '' }) };
}

async function appointmentControllerOf({ send }: Service, said: string): Promise<Page> {
  const controller = createTwoSidedController({
    read: async () => ({}),
    fallback: '',
    draft: {},
    offers: () => true,
    actions: { press: () => ({ content: '', send: () => send().then(() => said) }) },
    explain: (failure) => failureText(failure, ''),
  });
  await controller.refresh();
  return { ...controller, press: () => controller.perform('press') };
}

/** A page for each kind of write, by the module on which it stands. */
const kinds: Readonly<Record<string, (service: Service) => Page | Promise<Page>>> = {
  'confirmWrite.ts': ({ send, count }) =>
    openWrites(() => confirmWrite({ send, readBack: async () => count(), confirms: (seen) => seen === 1, mismatchText: '未确认' })),
  'sendOnce.ts': ({ send }) => openWrites(() => sendOnce({}, send)),
  'commandJournal.ts': ({ send }) => {
    const journal = createCommandJournal({ prefix: 'tried:', actor: '7', taskId: '9' });
    return openWrites(() => journal.perform(send));
  },
  'recordController.ts': (service) => openRecordController(service, done),
  'twoSidedController.ts': (service) => appointmentControllerOf(service, done),
  'durableCommand.ts': ({ send, count }) => {
    const command = createDurableCommand<{ busy: boolean; error: string; notice: string }, KeptCommand<true>, true>({
      initial: { busy: false, error: '', notice: '' },
      stored: () => storedRecord('local', 'tried', (value) => value as KeptCommand<true>),
      send: () => send().then(() => true),
      readBack: async () => count() === 1 || undefined,
      tell: tellBy({
        done: () => ({ notice: done }),
        refused: '',
        unconfirmed: ({ failure }) => failureText(failure, '未确认'),
        unsaved: '',
      }),
      refresh: async () => undefined,
    });
    return { ...command, press: () => command.carryOut({ requestId: 'tried-1' }) };
  },
  'newRecord.ts': ({ send, count }) => {
    const command = createNewRecord({
      storedAs: 'tried',
      send: () => send().then(() => '1'),
      readNewest: async () => Array.from({ length: count() }, () => ({ id: '1' })),
      fieldsOf: (_, wanted) => wanted,
      refused: (reason) => reason,
      done,
    });
    return { ...command, press: () => command.make({}) };
  },
  'payment/nativePayment.ts': ({ send }) => {
    const texts = { failed: '', withoutCode: '' };
    const payment = createNativePayment({
      requestCode: () => send().then(() => ({ code: done })),
      readOutcome: async () => undefined,
      texts,
    });
    return { ...payment, press: payment.requestCode };
  },
  async 'publish/publishController.ts'({ send, count }) {
    const form = {};
    const read = async () => ({ version: count() });
    const controller = createPublishController({
      initial: initialPublishState<{ version: number }, object, number>(form),
      texts: { unsure: '' } as PublishTexts,
      read,
      open: read,
      formOf: () => form,
      revisionOf: ({ version }) => version,
      isSame: () => true,
      idsOf: () => ({}),
      writes: { press: { send: () => send().then(read), confirms: (_sent, { version }) => version === 1, mismatchText: '' } },
    });
    await controller.load();
    return { ...controller, press: () => controller.run('…', ({ write }) => write('press').then(() => done)) };
  },
};

const fates = {
  refused: new RequestError('该时段已约满', { code: 1_009, httpStatus: 200 }),
  lost: new RequestError('网络连接失败'),
  done: undefined,
};

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
});

const cases = Object.entries(kinds).flatMap(([kind, open]) =>
  Object.entries(fates).map(([fate, failure]) => ({ kind, fate, open, failure })),
);

test.each(cases)('who has pressed is told once, where they are: $kind, $fate', async ({ kind, fate, open, failure }) => {
  const toasts: { message: string; tone: string }[] = [];
  onTestFinished(onToast((toast) => void toasts.push(toast)));

  async function press({ leaves }: { readonly leaves: boolean }): Promise<string> {
    localStorage.clear();
    sessionStorage.clear();
    document.title = '预约服务 · Telvaro管家';
    let count = 0;
    let answer = () => {};
    const isAnswered = new Promise<void>((resolve) => {
      answer = resolve;
    });
    const send = async () => {
      await isAnswered;
      if (failure) throw failure;
      count += 1;
    };
    const page = await open({ send, count: () => count });
    const leave = page.subscribe(() => undefined);
    const end = page.press();
    if (leaves) {
      leave();
      document.title = '消息 · Telvaro管家';
    }
    answer();
    await end;
    return JSON.stringify(page.getState());
  }

  const shown = await press({ leaves: false });
  expect(toasts).toEqual([]);
  await press({ leaves: true });
  // Nobody is told of a new code to scan after they have left its page.
  if (kind === 'payment/nativePayment.ts' && fate === 'done') return expect(toasts).toEqual([]);
  expect(toasts).toMatchObject([{ message: expect.stringMatching(/^预约服务：./), tone: fate === 'done' ? 'success' : 'error' }]);
  expect(shown).toContain(toasts[0]?.message.slice('预约服务：'.length));
});

test.each<[string, (service: Service) => Page | Promise<Page>]>([
  ['record controller', (service) => openRecordController(service, '')],
  ['two-sided controller', (service) => appointmentControllerOf(service, '')],
])('what the page of a %s shows without a word is told to whoever has left it', async (_name, open) => {
  const told: string[] = [];
  onTestFinished(onToast(({ message }) => void told.push(message)));
  document.title = '服务订单 · Telvaro管家';
  const page = await open({ send: async () => undefined, count: () => 1 });
  await page.press();
  expect(told).toEqual(['服务订单：操作已完成']);
});

// Without the controller for publishing, which ends with the sign-in.
const kept = Object.entries(kinds).filter(([kind]) => kind !== 'publish/publishController.ts');
test.each(kept)('whoever was signed out while it ran can go on once they are back: %s', async (_kind, open) => {
  const send = async () => {
    clearSession();
    throw fates.lost;
  };
  const page = await open({ send, count: () => 0 });
  await page.press().catch(() => undefined);
  saveSignInSession({ accessToken: 'a2', refreshToken: 'r2', userId: '7' });
  expect(Reflect.get(page.getState(), 'busy') || undefined).toBeUndefined();
});

test('every kind of write is tried here', () => {
  const readme = readFileSync(join(import.meta.dirname, '../README.md'), 'utf8');
  const [, table = ''] = readme.split('Each kind of write stands on one module');
  const listed = [...(table.split('The same holds for all of them')[0] ?? '').matchAll(/^\|[^|]+\| `([^`]+)`/gm)].map(
    ([, module]) => module,
  );
  expect(listed.length).toBeGreaterThan(0);
  expect(listed.filter((module = '') => !(module in kinds))).toEqual([]);
});
