import { agencyApi } from '#web/features/agency/agencyApi.ts';
import { confirmWrite } from '#web/shared/commands/confirmWrite.ts';
import { createRecordController } from '#web/shared/commands/recordController.ts';
import { isChosen, type SharingChoice } from './sharingConsent.ts';

const writes = {
  accept: (version) => agencyApi.acceptSharing(version, newAgencySharingRequestKey()),
  decline: agencyApi.declineSharing,
  withdraw: agencyApi.withdrawSharing,
} satisfies Record<SharingChoice, (version: string) => Promise<unknown>>;

/** Whether the agency of the user's province gets to know them. A choice counts only once it is read back. */
export function createSharingController() {
  const controller = createRecordController({ read: agencyApi.getSharing, fallback: '读取失败，请稍后重试。' });
  return {
    ...controller,
    /** `done`: what is said afterwards. Tells whether the choice stands. */
    async choose(choice: SharingChoice, done: string): Promise<boolean> {
      const { data: consent, isReading } = controller.getState();
      if (!consent || isReading) return false;
      const { version } = consent;
      const seen = await controller.perform({
        name: choice,
        content: [choice, version],
        send: () =>
          confirmWrite({
            send: () => writes[choice](version),
            readBack: controller.refresh,
            confirms: (now) => now !== undefined && isChosen(choice, version, now),
            mismatchText: '已提交选择，授权记录尚未核对一致，请重新查看。',
          }),
        done: () => done,
        refused: '提交失败，请稍后重试。',
        keepsId: false,
        rereads: ['refused'],
      });
      return seen !== undefined;
    },
  };
}

/** Each agreement is one of its own, also when it follows a withdrawal. */
const newAgencySharingRequestKey = () => `agency-sharing-${Date.now()}-${Math.random().toString(36).slice(2, 10)}`;
