import { useState } from 'react';
import { healthApi } from '#web/features/health/healthApi.ts';
import type { HealthDevice } from '#web/features/health/healthRecords.ts';
import { useHealthSlot } from '#web/features/health/healthSupport.ts';
import type { HealthRead } from '#web/features/health/useHealthRead.ts';
import { parseWearableCode } from '#web/features/health/wearableCode.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { captureSession } from '#web/shared/session/sessionStore.ts';

const [done, failed] = ['操作已完成，状态来自服务端', '回执未确认，请刷新设备记录核对'];
const questions = {
  replace: '更换后当前设备将被解绑，是否继续绑定新设备？',
  grant: '授权读取心率、血氧、步数和睡眠，仅用于健康支持，可随时撤回。是否同意？',
  revoke: '撤回后停止读取该设备健康数据，是否继续？',
  unbind: '解绑后停止接收该设备数据，历史数据仍只归本人。确认解绑？',
  acknowledge: '请核对设备与授权记录。开始新操作不会重放上次请求。',
};

export type DeviceWrites = ReturnType<typeof useDeviceWrites>;

/** What the user does with their watch. Each step asks first where something would be lost or given away. */
export function useDeviceWrites({ readAgain, refresh }: Pick<HealthRead<readonly HealthDevice[]>, 'readAgain' | 'refresh'>) {
  const { busy, isLocked, isOpen, error, notice, showProblem, guardedSlotWrite, acknowledgeSlot } = useHealthSlot('device');
  const [sent, setSent] = useState('');
  // Before it asks, a bind reads the devices. A second press meanwhile must not ask a second time.
  const [binding] = useState(() => createControllerFrame({ initial: undefined, isCurrent: captureSession() }));

  function write(kind: 'bind' | 'consent' | 'unbind', id: BusinessId | undefined, call: () => Promise<unknown>): Promise<boolean> {
    setSent(kind);
    return guardedSlotWrite({ kind, id }, () => call().then(() => done), failed);
  }

  const showCodeProblem = (text: string) => {
    setSent('bind');
    showProblem(text);
  };

  return {
    error,
    notice,
    showProblem: showCodeProblem,
    /** Whether the last write was about a device that is bound already. */
    isOfDevice: sent === 'consent' || sent === 'unbind',
    /** This window is sending a write. */
    isBusy: busy,
    isLocked,
    isOpen,
    isUnbinding: busy && sent === 'unbind',
    acknowledge: () => acknowledgeSlot(refresh, questions.acknowledge),

    bind: (typed: string, onBound: () => void) =>
      binding.run(async (_signal, alive) => {
        showCodeProblem('');
        const code = parseWearableCode(typed);
        // One may have been bound on the phone a moment ago, and the new one takes its place.
        const worn = await readAgain().catch(() => undefined);
        if (!worn || !alive()) return;
        const isReplaced = worn.length > 0 && worn.every(({ deviceCode }) => deviceCode !== code.deviceCode);
        if (isReplaced && !(await businessDialog.confirm(questions.replace))) return;
        if (await write('bind', undefined, () => healthApi.bindDevice(code))) onBound();
      }),
    async changeConsent({ id, consentGranted }: HealthDevice) {
      const [question, call] = consentGranted
        ? [questions.revoke, healthApi.revokeDeviceConsent]
        : [questions.grant, healthApi.grantDeviceConsent];
      if (await businessDialog.confirm(question)) await write('consent', id, () => call(id));
    },
    async unbind({ id }: HealthDevice) {
      if (await businessDialog.confirm(questions.unbind)) await write('unbind', id, () => healthApi.unbindDevice(id));
    },
  };
}
