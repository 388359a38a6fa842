import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createBookingCommand } from '#web/features/capability-appointment/booking/bookingController.ts';
import { createAppointmentController } from '#web/features/capability-appointment/detail/appointmentController.ts';
import { communityApi } from '#web/features/community/communityApi.ts';
import { deleteOwnComment, readOwnComments } from '#web/features/community/ownComments.ts';
import { createCommunityPublishController } from '#web/features/community-publish/communityPublishController.ts';
import { createPublisherContact } from '#web/features/contacts/publisherContact.ts';
import { healthApi } from '#web/features/health/healthApi.ts';
import { createCheckinCommand } from '#web/features/health/loop/checkinCommand.ts';
import { blankCheckin } from '#web/features/health/loop/checkinForm.ts';
import { toAccountSettings } from '#web/features/profile/settings/accountSettings.ts';
import { createSettingsController } from '#web/features/profile/settings/settingsController.ts';
import { createOrderPayment } from '#web/features/service-orders/payment/orderPayment.ts';
import { serviceOrderApi } from '#web/features/service-orders/serviceOrderApi.ts';
import { publisherCommandJournalFor } from '#web/features/task-lifecycle/publisher/publisherJournal.ts';
import { listingCommandSpec } from '#web/features/task-lifecycle/publisher/publisherSpecs.ts';
import { playedBy, storiesTimeout, withLinMu } from '#web/testLocalService.ts';

const linMu = 10_086n;
const zhouYining = 1_957_342_881_540_210_702n;

type Service = Parameters<Parameters<typeof withLinMu>[0]>[0];

/** Prepares a write of Lin Mu's. What it gives makes that write, and tells whether she hears that it is done. */
type Prepare = (service: Service) => Promise<() => Promise<boolean>>;

const kinds: Readonly<Record<string, Prepare>> = {
  async 'confirmWrite.ts'() {
    const [post] = (await communityApi.getCommunityFeed()).list;
    await communityApi.addCommunityComment(post!.id, { content: '写得清楚' }, 'comment-1');
    const [comment] = await readOwnComments();
    return () => deleteOwnComment(comment!.id).then(Boolean, () => false);
  },
  async 'recordController.ts'() {
    const controller = createSettingsController();
    const before = toAccountSettings({});
    return async () => {
      await controller.save(
        { before, typed: { ...before, timezone: 'UTC' } },
        () => {},
        async () => {},
      );
      return controller.getState().outcome?.isError === false;
    };
  },
  async 'twoSidedController.ts'({ state }) {
    const delivered = state.appointments.appointments.find((appointment) => appointment.state === 'delivered');
    const controller = createAppointmentController(String(delivered!.id));
    await controller.refresh();
    return () => controller.perform('extend_accept');
  },
  async 'durableCommand.ts'() {
    await healthApi.submitAssessment({
      ...{ answerSleep: 'poor', answerExercise: 'mid', answerDiet: 'good', answerStress: 'mid', answerFocus: 'long' },
      assessmentNote: '',
    });
    const plan = await healthApi.todayPlan();
    const checkin = createCheckinCommand(async () => {});
    return async () => (await checkin.carryOut({ plan, form: blankCheckin, earlier: [], requestId: 'checkin-1' })).kind === 'done';
  },
  async 'newRecord.ts'({ state }) {
    const capability = state.capabilities.capabilities.find(({ owner, pack }) => owner.id !== linMu && pack.isActive);
    const capabilityId = String(capability!.id);
    const booking = createBookingCommand(capabilityId);
    const expectedTime = '2030-01-02T10:00';
    return async () => {
      await booking.make({ capabilityId, contactName: '林沐', contactMobile: '13800138000', expectedTime, serviceMode: 'online' });
      return booking.take() !== undefined;
    };
  },
  async 'commandJournal.ts'({ state }) {
    const listed = state.tasks.tasks.find((task) => task.publisherId === linMu && task.stage === 'published' && task.listed);
    const journal = publisherCommandJournalFor(String(listed!.id));
    return async () => (await journal.run(listingCommandSpec(String(listed!.id), false), () => {}))?.status === 'done';
  },
  async 'sendOnce.ts'() {
    const contact = createPublisherContact('20972', '');
    return async () => {
      await contact.submit('想请教一下');
      return contact.getState().requestSent;
    };
  },
  async 'payment/nativePayment.ts'(service) {
    const seller = await playedBy(service, 'zhouYining');
    const listing = service.state.listings.listings.find(({ agent }) => agent.ownerUserId === zhouYining);
    const id = await serviceOrderApi.create({ listingId: String(listing!.id), requirement: '走查登录页', requestId: 'request-1' });
    const terms = { amount: '500', deliveryDays: 3, includedRevisions: 1, acceptanceCriteria: '逐条有位置' };
    const validUntil = Math.floor(Date.now() / 1000) + 86_400;
    await seller(`POST aiagent/service-order/${id}/quote`, { ...terms, validUntil, expectedVersion: 0, requestId: 'request-2' });
    const { version, quoteVersion } = await serviceOrderApi.detail(id as string);
    await serviceOrderApi.confirm(id as string, { expectedVersion: version, quoteVersion, requestId: 'request-3' });
    const payment = createOrderPayment(await serviceOrderApi.detail(id as string));
    return async () => {
      await payment.requestCode();
      return payment.getState().code !== '';
    };
  },
  async 'publish/publishController.ts'() {
    const post = createCommunityPublishController();
    await post.load();
    post.edit({ content: '今天走查了三个页面' });
    return async () => {
      await post.save();
      return !post.isEdited();
    };
  },
};

const foreign = { 'a web page': '<!doctype html><title>系统维护中</title>', nothing: '' };

test.each(Object.entries(kinds))(
  'a write on %s is done when the service says so, and not when something else answers in its place',
  async (_kind, prepare) => {
    const told: Record<string, boolean> = {};
    await withLinMu(async (service) => {
      const write = await prepare(service);
      told['the service'] = await write();
    });
    for (const [name, says] of Object.entries(foreign)) {
      await withLinMu(async (service) => {
        const write = await prepare(service);
        for (const method of ['POST', 'PUT', 'DELETE']) service.control.next({ method }, { lose: 'request', says, times: 9 });
        told[name] = await write();
      });
    }
    expect(told).toEqual({ 'the service': true, 'a web page': false, nothing: false });
  },
  storiesTimeout,
);

test('no kind of write is left out', () => {
  const readme = readFileSync(join(import.meta.dirname, '../shared/README.md'), 'utf8');
  const listed = [...readme.matchAll(/^\| [^|]+\| `([\w/]+\.ts)` +\| \[/gm)].map(([, module]) => module);
  expect(Object.keys(kinds).toSorted()).toEqual([...new Set(listed)].toSorted());
});
