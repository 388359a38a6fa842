import { hour } from '#local-service/core/clock.ts';
import type { Core } from '#local-service/core/family.ts';
import type { User } from '#local-service/core/users.ts';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import { im } from '#local-service/families/im/im.ts';
import { books } from '#local-service/families/money/books.ts';
import type { Act } from './hand.ts';

const { linMu, wangLan, zhouYining } = demoUsers;
const { heJing, guQing, xuNuo } = demoPeople;

/** A need that somebody has brought to a cloud FDE, and what both said at each step that they have come. */
interface Need {
  readonly owner: User;
  readonly provider: User;
  readonly hoursAgo: number;
  readonly said: string;
  readonly project: Readonly<Record<'title' | 'goal' | 'deliverables' | 'acceptance', string>>;
  readonly plan: string;
  readonly points: number;
  readonly steps: readonly string[];
}

/** The way of a case after its plan, and whose step each is. */
const way = [
  ['owner', 'confirm'],
  ['provider', 'deliver'],
  ['owner', 'trial'],
  ['provider', 'followup'],
  ['owner', 'accept'],
] as const;

const needs: readonly Need[] = [
  {
    owner: heJing,
    provider: zhouYining,
    hoursAgo: 320,
    said: '家属每天打电话问老人到站没有，一上午要接十几个。想让他们自己就能知道。',
    project: {
      title: '到站提醒自动发给家属',
      goal: '老人签到后，家属的手机上马上收到一条提醒。',
      deliverables: '提醒流程、三条文字模板、一页说明',
      acceptance: '连续五天没有漏发，家属能看懂。',
    },
    plan: '把签到表接到提醒流程；先在一个站试用三天，再推到全部站点。',
    points: 4_200,
    steps: [
      '',
      '三个站点都接好了，说明放在最后一页。',
      '试了三天，电话少了一半。',
      '回访了两个站，把提醒时间改到签到后一分钟。',
      '家属现在不打电话来问了。',
    ],
  },
  {
    owner: wangLan,
    provider: zhouYining,
    hoursAgo: 96,
    said: '设计需求散在六个群里，每周一我都要手工抄到表格，还是会漏。',
    project: {
      title: '设计需求自动汇总成周表',
      goal: '周一早上打开表格，上周的需求都在，写明谁提的、什么时候要。',
      deliverables: '汇总流程、周表模板、一次讲解',
      acceptance: '和手工抄的对比两周，漏项不超过一条。',
    },
    plan: '先用上周的聊天记录试跑，对出漏项再定规则；每周日晚上自动汇总。',
    points: 3_000,
    steps: ['', '上周的周表已经生成，共 23 条，标黄的两条请你看一眼。'],
  },
  {
    owner: linMu,
    provider: guQing,
    hoursAgo: 20,
    said: '每次原型评审后都要整理纪要，至少一个小时。能不能让智能体先写一版？',
    project: {
      title: '评审录音自动整理成纪要',
      goal: '评审结束十分钟内，有一份能直接发出去的纪要。',
      deliverables: '整理流程、纪要模板、一次陪跑',
      acceptance: '结论、分歧与待办不缺项，改动不超过五处。',
    },
    plan: '用你最近两次评审的录音试做，一起定下模板，再陪你走完下一次评审。',
    points: 2_400,
    steps: [],
  },
];

/** What every plan holds beside the work itself. */
export const promises = { includedTeaching: '一次 40 分钟讲解，含怎样向 AI 提问', followupPlan: '交付后第 3 天和第 7 天各回访一次' };

/** What people and their cloud FDE have done together: one need is met, and two wait for their owners. One customer waits to be received. */
export function liveCloudFde({ clock, inHistory, family }: Core, act: Act) {
  const { conversations } = family(im).chat;
  const { balanceOf, control } = family(books);
  const now = clock.now();

  function write(owner: User, id: bigint, content: string) {
    const talk = conversations.viewsOf(owner.id).find(({ conversation }) => conversation.id === id)?.conversation;
    return talk && conversations.post(talk, owner.id, { content }).id;
  }

  for (const { owner, provider, hoursAgo, said, project, plan, points, steps } of needs) {
    const after = <Result>(step: number, happen: () => Result) => inHistory(now - (hoursAgo * hour * (8 - step)) / 8, happen);
    const talkId = after(0, () => act(owner, `POST fde/directory/providers/${provider.id}/conversation`).id('conversationId'));
    const messageId = after(0, () => write(owner, talkId, said));
    const caseId = after(1, () => {
      const path = `fde/reception/conversations/${talkId}` as const;
      const expectedVersion = act(provider, `GET ${path}`).number('version');
      return act(provider, `POST ${path}/projects`, { expectedVersion, sourceMessageIds: [messageId], ...project }).id('caseId');
    });
    const take = (person: User, name: string, sent: object) =>
      act(person, `POST fde/cases/${caseId}/${name}`, {
        expectedVersion: act(person, `GET fde/cases/${caseId}`).number('version'),
        ...sent,
      });
    const { acceptance } = project;
    after(2, () => {
      if (balanceOf(`available ${owner.id}`) < BigInt(points)) control.give(owner.id, BigInt(points));
      const { policyVersion } = act(owner, 'GET fde/points/preview', { amount: points }).values;
      act(owner, 'POST fde/points/purchase', { points, policyVersion });
      take(provider, 'quote', { plan, acceptance, ...promises, servicePoints: points, budgetCap: points });
    });
    for (const [step, content] of steps.entries()) {
      const [side, name] = way[step] ?? way[0];
      after(3 + step, () => take(side === 'owner' ? owner : provider, name, { content }));
    }
  }
  inHistory(now - hour, () => {
    const talkId = act(xuNuo, 'POST fde/reception/open').id('conversationId');
    write(xuNuo, talkId, '店里的客服问题一半是重复的，想做一个先回答的助手，不知道从哪里开始。');
  });
}
