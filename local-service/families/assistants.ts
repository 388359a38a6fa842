import { randomUUID } from 'node:crypto';
import { day, timeText } from '#local-service/core/clock.ts';
import type { Call, Core, Endpoints } from '#local-service/core/family.ts';
import { expectVersion, foundIn, refuse } from '#local-service/core/refusal.ts';
import { serviceOrders } from '#local-service/families/service-orders/serviceOrders.ts';
import { type Listing, listings } from './agents/listings.ts';

/** An outside assistant that may act for a user here. */
interface Installation {
  readonly id: bigint;
  readonly userId: bigint;
  readonly channel: string;
  readonly scopes: readonly string[];
  readonly expiresAt: number;
  /** The one before it has stopped working. */
  credential: string;
  lastUsedAt?: number;
  isRevoked: boolean;
  version: number;
}

/** An order that an assistant has prepared. Only its user can place it. */
interface Intent {
  readonly id: bigint;
  readonly installation: Installation;
  readonly listing: Listing;
  readonly requirement: string;
  readonly inputs: Readonly<Record<string, unknown>>;
  readonly expiresAt: number;
  status: 'pending' | 'confirmed' | 'abandoned';
  orderId?: bigint;
}

const scopes = ['services:read', 'intents:write', 'orders:read', 'delivery:read'];

/** Outside assistants that search the market for their user and prepare orders there. */
export function assistants({ newId, clock, inDemo, family }: Core) {
  const { request } = family(serviceOrders);
  const { listingOf, isOffered, state } = family(listings);
  const installations: Installation[] = [];
  const intents: Intent[] = [];

  const installationOf = (id: bigint) => foundIn(installations, (installation) => installation.id === id, '授权不存在');
  const installationIn = ({ user, path }: Call) => {
    const installation = installationOf(path.id('id'));
    return installation.userId === user.id ? installation : refuse(404, '授权不存在');
  };
  const intentIn = ({ user, path }: Call) =>
    foundIn(intents, ({ id, installation }) => id === path.id('id') && installation.userId === user.id, '委托不存在');

  function statusOf({ isRevoked, expiresAt }: Installation) {
    if (isRevoked) return 'revoked';
    return expiresAt > clock.now() ? 'active' : 'expired';
  }
  const row = (installation: Installation) => ({
    id: installation.id,
    channel: installation.channel,
    scopes: installation.scopes,
    status: statusOf(installation),
    expiresAt: timeText(installation.expiresAt),
    lastUsedAt: installation.lastUsedAt ? timeText(installation.lastUsedAt) : '',
    version: installation.version,
  });
  const intentRow = ({ id, installation, listing, requirement, inputs, expiresAt, status, orderId }: Intent) => ({
    ...{ id, channel: installation.channel, status, orderId, listingId: listing.id, intent: { requirement, inputs } },
    ...{ expiresAt: timeText(expiresAt), expired: expiresAt <= clock.now() },
  });
  const newCredential = () => `tva_${randomUUID()}`;

  /** An assistant has talked with its user about an order. */
  function prepareIntent(installationId: bigint, listingId: bigint, requirement: string, inputs: Intent['inputs'] = {}): bigint {
    const installation = installationOf(installationId);
    if (statusOf(installation) !== 'active' || !installation.scopes.includes('intents:write')) refuse(403, '授权不包含准备委托');
    installation.lastUsedAt = clock.now();
    const intent: Intent = {
      ...{ id: newId(), installation, listing: listingOf(listingId), requirement, inputs },
      ...{ expiresAt: clock.now() + day, status: 'pending' },
    };
    intents.push(intent);
    return intent.id;
  }

  const endpoints: Endpoints = {
    'GET integrations/installations': ({ user }) => ({
      list: installations
        .filter(({ userId }) => userId === user.id)
        .toReversed()
        .map(row),
    }),
    'POST integrations/installations': ({ user, body }) => {
      const [channel, validDays, chosen] = [body.text('channel'), body.number('validDays'), body.texts('scopes')];
      if (!['coze', 'workbuddy'].includes(channel) || ![7, 30, 90].includes(validDays)) refuse(400, '请选择外部助手和有效期');
      if (chosen.length === 0 || chosen.some((scope) => !scopes.includes(scope))) refuse(400, '请选择授权范围');
      if (!body.flag('acknowledged', false)) refuse(400, '请先确认授权范围');
      const credential = newCredential();
      const installation: Installation = {
        ...{ id: newId(), userId: user.id, channel, scopes: chosen, credential },
        ...{ expiresAt: clock.now() + validDays * day, isRevoked: false, version: 0 },
      };
      installations.push(installation);
      inDemo(20_000, () => {
        const offered = state.listings.find((listing) => isOffered(listing) && listing.agent.ownerUserId !== user.id);
        if (offered && statusOf(installation) === 'active') prepareIntent(installation.id, offered.id, '请按服务说明处理我上传的资料。');
      });
      return { id: installation.id, credential };
    },
    'GET integrations/installations/:id': (call) => {
      const installation = installationIn(call);
      const prepared = intents.filter((intent) => intent.installation === installation).toReversed();
      return { ...row(installation), list: prepared.map(({ id, status, orderId }) => ({ id, status, orderId })) };
    },
    'POST integrations/installations/:id/rotate': (call) => {
      const installation = installationIn(call);
      expectVersion(installation.version, call.body.number('expectedVersion'));
      if (statusOf(installation) !== 'active') refuse(409, '授权已失效，请重新创建');
      Object.assign(installation, { credential: newCredential(), version: installation.version + 1 });
      return { id: installation.id, credential: installation.credential };
    },
    'POST integrations/installations/:id/revoke': (call) => {
      const installation = installationIn(call);
      expectVersion(installation.version, call.body.number('expectedVersion'));
      Object.assign(installation, { isRevoked: true, version: installation.version + 1 });
    },

    'GET integrations/intents/:id': (call) => intentRow(intentIn(call)),
    'POST integrations/intents/:id/abandon': (call) => {
      const intent = intentIn(call);
      if (intent.status !== 'pending') refuse(409, '该委托已处理');
      intent.status = 'abandoned';
    },
    'POST integrations/intents/:id/confirm': (call) => {
      const intent = intentIn(call);
      if (intent.status !== 'pending' || intent.expiresAt <= clock.now()) refuse(409, '该委托已过期或已处理');
      if (!call.body.flag('acknowledged', false)) refuse(400, '请先确认账号与需求');
      const { id } = request(call.user.id, intent.listing, intent.requirement, intent.inputs);
      Object.assign(intent, { status: 'confirmed', orderId: id });
      return { id };
    },
  };

  return { endpoints, control: { prepareIntent } };
}
