import { day, timeText } from '#local-service/core/clock.ts';
import { type Core, type Endpoints, once } from '#local-service/core/family.ts';
import { foundIn, refuse } from '#local-service/core/refusal.ts';
import { perUser } from '#local-service/core/users.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { account } from '#local-service/families/account/account.ts';
import { agreements } from '#local-service/families/agreements.ts';

interface Application {
  readonly id: bigint;
  readonly userId: bigint;
  readonly form: Readonly<Record<string, unknown>>;
  readonly provinceCode: string;
  readonly at: number;
  status: 'pending' | 'contacted' | 'signed' | 'declined';
  remark?: string;
}

interface Sharing {
  decision?: 'accepted' | 'declined' | 'withdrawn';
  version?: string;
  decidedAt?: number;
  noAssignAt?: number;
}

const provinces = [
  ['110000', '北京市'],
  ['310000', '上海市'],
  ['330000', '浙江省'],
  ['320000', '江苏省'],
  ['440000', '广东省'],
  ['510000', '四川省'],
  ['370000', '山东省'],
  ['350000', '福建省'],
] as const;
const statusLabels = { pending: '待联系', contacted: '已联系', signed: '已签约', declined: '未合作' };

const isDemoAccount = (userId: bigint) => Object.values(demoUsers).some(({ id }) => id === userId);

/** Regional agencies: who applies for one, and who lets theirs know them. */
export function agency({ clock, newId, family }: Core) {
  const { notify } = family(account);
  const applications: Application[] = [];
  const askedAt = clock.now() - 30 * day;
  // The demo accounts have been asked before. Newcomers are asked when they first come to the personal centre.
  const sharingOf = perUser(
    (userId): Sharing => (isDemoAccount(userId) ? { decision: 'declined', version: '1.0', decidedAt: askedAt } : {}),
  );
  /** The consent has been published, and everybody is asked once. */
  const consent = { published: true, version: '1.0' };

  const row = ({ id, form, provinceCode, at, status, remark }: Application) => ({
    ...form,
    id,
    provinceCode,
    provinceName: provinces.find(([code]) => code === provinceCode)?.[1],
    status,
    statusLabel: statusLabels[status],
    followRemark: remark,
    createTime: timeText(at),
  });
  const isOpen = ({ status }: Application) => status === 'pending' || status === 'contacted';

  function sharingRow(userId: bigint) {
    const { decision, version, decidedAt, noAssignAt } = sharingOf(userId);
    return {
      ...consent,
      // Whoever has not agreed is asked for the text of today.
      version: (decision === 'accepted' && version) || consent.version,
      accepted: decision === 'accepted',
      noAssign: noAssignAt !== undefined,
      decision,
      decidedAt: decidedAt && timeText(decidedAt),
      noAssignAt: noAssignAt && timeText(noAssignAt),
      assigned: false,
      needsPrompt: consent.published && !decision,
    };
  }
  function decide(userId: bigint, decision: Sharing['decision'], version = consent.version) {
    if (!consent.published) refuse(409, '共享授权书尚未发布');
    if (version !== consent.version) refuse(409, '授权书已更新，请重新阅读');
    const now = clock.now();
    Object.assign(sharingOf(userId), { decision, version, decidedAt: now, noAssignAt: decision === 'withdrawn' ? now : undefined });
    return sharingRow(userId);
  }

  family(agreements).offer('region-agent-sharing', () =>
    consent.published
      ? { version: consent.version, title: '区域代理商信息共享授权书', changeSummary: '', content: consentText(consent.version) }
      : undefined,
  );

  const endpoints: Endpoints = {
    'GET agency/provinces': () => provinces.map(([code, name]) => ({ code, name })),
    'GET agency/application/mine': ({ user }) => {
      const own = applications.filter(({ userId }) => userId === user.id).toReversed();
      const current = own.find(isOpen);
      return { current: current ? row(current) : null, history: own.map(row), accountMobile: user.mobile };
    },
    'POST agency/application': once('requestId', ({ user, body }) => {
      if (applications.some((one) => one.userId === user.id && isOpen(one))) refuse(409, '已有处理中的申请');
      const { requestId: _, provinceCode: __, ...form } = body.values;
      const provinceCode = body.text('provinceCode');
      if (!provinces.some(([code]) => code === provinceCode) || !/^1[3-9]\d{9}$/.test(body.text('contactPhone')))
        refuse(400, '申请资料无效');
      const application: Application = { id: newId(), userId: user.id, form, provinceCode, at: clock.now(), status: 'pending' };
      applications.push(application);
      return row(application);
    }),
    'GET agency/sharing-consent': ({ user }) => sharingRow(user.id),
    'POST agency/sharing-consent/accept': once('requestKey', ({ user, body }) => decide(user.id, 'accepted', body.text('version'))),
    'POST agency/sharing-consent/decline': ({ user, body }) => decide(user.id, 'declined', body.text('version')),
    'POST agency/sharing-consent/withdraw': ({ user }) => decide(user.id, 'withdrawn'),
  };

  return {
    endpoints,
    control: {
      /** The head office has got in touch, or decided. */
      move(userId: bigint, status: Application['status'], remark?: string) {
        const application = foundIn(applications.toReversed(), (one) => one.userId === userId, '没有申请');
        Object.assign(application, { status, remark });
        notify(userId, { refBizType: 'region_agent_application', noticeTitle: `代理申请${statusLabels[status]}`, noticeBody: remark });
      },
      /** A new text of the consent, or none. */
      publishConsent: (change: Partial<typeof consent>) => void Object.assign(consent, change),
    },
  };
}

const consentText = (version: string) => `# 区域代理商信息共享授权书

版本 ${version}

## 共享给谁
你所在省级区域的唯一授权代理商。

## 共享什么
| 类别 | 内容 |
| --- | --- |
| 账号 | 昵称、手机号、账号状态与注册时间 |
| 地区 | 你自己填写的所在地区 |
| 订单 | 编号、标题、状态、金额与时间 |

实名信息、健康数据、聊天内容、支付与钱包信息不会提供。

## 如何撤回
你可以随时在个人中心撤回。撤回后代理商不能再查看你的任何信息。
`;
