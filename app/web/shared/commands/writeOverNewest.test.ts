import { expect, onTestFinished, test, vi } from 'vitest';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { writeOverNewest } from './writeOverNewest.ts';

const before = { name: '一', text: '一' };

/** A record that all windows write, one at a time. */
function openRecord() {
  let last = Promise.resolve();
  const request = (_name: string, work: () => Promise<void>) => {
    const turn = last.then(work);
    last = turn.catch(() => undefined);
    return turn;
  };
  Object.defineProperty(navigator, 'locks', { configurable: true, value: { request } });
  onTestFinished(() => void Reflect.deleteProperty(navigator, 'locks'));
  const record = { held: before };
  const save = (change: Partial<typeof before>) =>
    writeOverNewest({
      name: 'record',
      edits: { before, typed: { ...before, ...change } },
      read: async () => record.held,
      async write(form) {
        record.held = form;
      },
    });
  return { record, save };
}

test('whoever is being asked keeps no other window waiting, and is asked once more where that has changed the field again', async () => {
  const { record, save } = openRecord();
  const answers: ((isAgreed: boolean) => void)[] = [];
  const ask = vi.spyOn(businessDialog, 'confirm').mockImplementation(() => new Promise((resolve) => void answers.push(resolve)));
  await save({ name: '二' });
  const saving = save({ name: '三' });
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(1));
  await save({ text: '二' });
  record.held = { ...record.held, name: '四' };
  answers[0]?.(true);
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(2));
  expect(record.held).toEqual({ name: '四', text: '二' });
  answers[1]?.(true);
  await saving;
  expect(record.held).toEqual({ name: '三', text: '二' });
});

test('what its user does not want to write over stays as it is, and they hear that nothing was saved', async () => {
  const { record, save } = openRecord();
  vi.spyOn(businessDialog, 'confirm').mockResolvedValue(false);
  await save({ name: '二' });
  await expect(save({ name: '三', text: '三' })).rejects.toThrow('尚未保存，你的填写已保留。');
  expect(record.held).toEqual({ name: '二', text: '一' });
});
