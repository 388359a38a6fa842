/*
 * Fills the demo with requests, notices and decisions by replaying them at past moments. What a
 * person does mostly goes through the act function as a request, while what the platform does
 * calls the control of a family directly. Both are wrapped so that they run at a given number of
 * hours before one shared reading of the clock. Later steps often need an id that an earlier one
 * returned, so the order inside each helper matters.
 */
import { hour } from '#local-service/core/clock.ts';
import type { Core } from '#local-service/core/family.ts';
import type { User } from '#local-service/core/users.ts';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import { account } from '#local-service/families/account/account.ts';
import { listings } from '#local-service/families/agents/listings.ts';
import { billing } from '#local-service/families/billing/billing.ts';
import { community } from '#local-service/families/community/community.ts';
import { blankPost } from '#local-service/families/community/records.ts';
import { disputes } from '#local-service/families/disputes.ts';
import { im } from '#local-service/families/im/im.ts';
import { accountRights } from '#local-service/families/personal/accountRights.ts';
import { agency } from '#local-service/families/personal/agency.ts';
import { invites } from '#local-service/families/personal/invites.ts';
import { todos } from '#local-service/families/personal/todos.ts';
import { reviews } from '#local-service/families/reviews.ts';
import { serviceOrders } from '#local-service/families/service-orders/serviceOrders.ts';
import { stateOf, type Task } from '#local-service/families/tasks/records.ts';
import { tasks } from '#local-service/families/tasks/tasks.ts';
import type { Act } from './hand.ts';

const { linMu, chenYu, zhouYining, zhaoKe, wangLan } = demoUsers;
const { guQing, wuTong, liKai, fangNing } = demoPeople;

/** What the demo accounts have asked of the platform and of each other, beside their work. */
export function liveRequests({ users, clock, inHistory, family }: Core, act: Act) {
  const now = clock.now();
  const ago = <Result>(hours: number, happen: () => Result) => inHistory(now - hours * hour, happen);
  // Takes the arguments of act with the hours in front, and hands back its reply, from which
  // shareTeam reads the id of the new team.
  const did = (hours: number, ...[person, request, sent]: Parameters<Act>) => ago(hours, () => act(person, request, sent));

  // These run in the order written, not in order of time: the invitations reach back 900 hours,
  // the agency application 60, and the team after it 400. A step must therefore not rely on an
  // earlier call having an earlier time.
  inviteFriends();
  askForAgency();
  reportPosts();
  appeal();
  connectAssistants();
  shareTeam();
  workWithAi();
  bringEvidence();
  rateWork();

  did(70, zhaoKe, 'POST im/data-rights/access-requests');
  ago(30, () => {
    const { conversations } = family(im).chat;
    const note = (owner: User, from: User, title: string, said: string) =>
      family(todos).control.add(owner.id, {
        ...{ title, summary: `${from.profile.nickname}：${said}` },
        conversationId: conversations.direct(owner.id, from.id)?.id,
      });
    note(zhouYining, chenYu, '问陈屿术语校对助手试得怎样', '上次说的术语校对助手，能直接读共享表格吗？');
    note(wangLan, linMu, '给林沐开图标尾款的发票', '收到，尺寸都对。尾款今天付。');
    note(zhaoKe, linMu, '把看板的配色换成橙色', '换成橙色试试，只有跌幅超过两成才用红色。');
  });
  ago(5, () => {
    // The order depends on a listing whose agent belongs to this owner. Without one, nothing is
    // bought and the rest of the demo still stands.
    const offered = family(listings).state.listings.find(({ agent }) => agent.ownerUserId === fangNing.id);
    const terms = { cents: 18_000n, deliveryDays: 3, includedRevisions: 1, acceptanceCriteria: '每位客户一段，语气和原话一致。' };
    if (offered) family(serviceOrders).control.buy(chenYu.id, offered.id, '把 30 条客户回访整理成可以直接发出的回信。', terms);
  });

  function inviteFriends() {
    const { bind, codeOf } = family(invites);
    // The index spreads the three friends over time: 900, 700 and 500 hours ago, all with the same
    // inviter's code.
    for (const [index, friend] of [chenYu, guQing, wuTong].entries()) ago(900 - index * 200, () => bind(friend.id, codeOf(linMu.id)));
  }

  function askForAgency() {
    const { nickname: contactName } = zhaoKe.profile;
    const form = { contactName, contactPhone: zhaoKe.mobile, provinceCode: '510000', subjectType: 'personal' };
    did(60, zhaoKe, 'POST agency/application', { ...form, intro: '服务过成都 12 家门店，能组织线下讲解。' });
    // Comes after the application of 60 hours ago, because it moves that application on.
    ago(20, () => family(agency).control.move(zhaoKe.id, 'contacted', '已电话沟通，约好周五下午详谈。'));
  }

  /** One report is decided, the other waits. */
  function reportPosts() {
    const { write, submit, control } = family(community);
    const texts = ['店铺代运营，七天出单，加我领取内部价，错过再等一年！', '出一批客户名单，姓名电话都有，价格好商量。'];
    // The posts appear 60 and 30 hours ago, so each is older than the report about it, made 50 and
    // 2 hours ago.
    const [first, second] = texts.map((content, index) =>
      ago(60 - index * 30, () => {
        // Prefers the record the service holds for this user, and falls back on the demo constant
        // if there is none.
        const post = write(users.get(liKai.id) ?? liKai, { ...blankPost, content });
        submit(post);
        family(reviews).control.approve('post', post.id);
        return post.id;
      }),
    );
    did(50, linMu, 'POST community/report', { targetType: 'post', targetId: first, reasonCode: 'spam' });
    // Read between the two reports, so the last entry is the one just filed. After the second
    // report it would be the wrong one.
    const report = family(community).state.reports.at(-1);
    if (report) ago(40, () => control.decide(report.id, true, '确认为广告，已下架。'));
    did(2, linMu, 'POST community/report', { targetType: 'post', targetId: second, reasonCode: 'privacy' });
  }

  /** The platform has warned Zhao Ke twice. He has appealed against one of them. */
  function appeal() {
    const { act: punish } = family(accountRights).control;
    // The appeal has to name the action it is against, so the id is kept. The later warning needs
    // none, as nobody appeals against it.
    const actionId = ago(80, () => punish(zhaoKe.id, 'mute'));
    did(78, zhaoKe, 'POST im/appeals', { actionId, appealReason: '那是给同事的测试消息，连发了六条，不是广告。' });
    ago(26, () => punish(zhaoKe.id, 'warn'));
  }

  /** Zhao Ke lets an outside assistant prepare orders for him, and runs an agent with an outside platform. */
  function connectAssistants() {
    const access = { name: '经营分析工作台', provider: 'coze', baseUrl: 'https://api.coze.cn', credential: 'demo' };
    did(200, zhaoKe, 'POST aiagent/connections', access);
    // Reads the list as it is now, outside the history, for the id that the verify path needs.
    const [connection] = act(zhaoKe, 'GET aiagent/connections').records('list');
    did(199, zhaoKe, `POST aiagent/connections/${connection?.id('id')}/verify`);
    const scopes = ['services:read', 'intents:write', 'orders:read'];
    did(100, zhaoKe, 'POST integrations/installations', { channel: 'workbuddy', validDays: 30, scopes, acknowledged: true });
  }

  function shareTeam() {
    const teamId = did(400, linMu, 'POST billing/teams', { name: '设计学堂' }).id('id');
    // The members join ten hours after the team was made, and the path needs the id from its
    // creation.
    for (const { id } of [chenYu, wangLan]) did(390, linMu, `POST billing/teams/${teamId}/members`, { userId: id, dailyLimit: 500 });
  }

  /** Lin Mu has a small plan of her own, and has let the AI work on it twice. */
  function workWithAi() {
    const { buyFor, runFor, control } = family(billing);
    ago(170, () => buyFor(linMu.id, { productType: 'plan', sku: 'starter', paymentMethod: 'wallet' }));
    for (const [hours, instruction] of [
      [72, '把三位老人的访谈要点按任务步骤归类'],
      [2, '给原型评审写一份十条以内的检查清单'],
    ] as const) {
      const { id } = ago(hours, () => runFor(linMu.id, { instruction, tier: 'standard', maxPoints: 240 }));
      // Ends the job 0.3 hours, or 18 minutes, after it began: the one from 2 hours ago ends 1.7
      // hours ago. A start less than 0.3 hours ago would put the end in the future.
      ago(hours - 0.3, () => control.endJob(id, 'completed'));
    }
  }

  /** Both sides of an open dispute have something to show. */
  function bringEvidence() {
    // Looks among demoUsers alone, so a dispute with someone from demoPeople on either side is
    // passed over.
    const isPlayed = (userId: bigint) => Object.values(demoUsers).some(({ id }) => id === userId);
    for (const { id, state, sellerId, initiatorId, about } of family(disputes).state.disputes) {
      if (state !== 'evidence_collecting' || !isPlayed(sellerId) || !isPlayed(initiatorId)) continue;
      // The initiator comes first, which the index below relies on to choose the description. An
      // id without a user drops out instead of leaving a gap.
      const sides = [initiatorId, sellerId].flatMap((userId) => users.get(userId) ?? []);
      for (const [index, person] of sides.entries()) {
        const news = { refBizType: 'dispute', refBizId: id, noticeTitle: '争议已发起' } as const;
        ago(23, () => family(account).notify(person.id, { ...news, noticeBody: `「${about.title}」：请在证据室补充证据。` }));
        const description = index === 0 ? '对照验收标准逐条标注，缺的地方用红框圈出。' : '交付当天的确认记录，缺的两条已经补上。';
        const fileUrl = `https://files.example/evidence-${index + 1}.pdf`;
        // The initiator uploads 10 hours ago and the seller 6, both after the notice of 23 hours
        // ago. Another state than evidence_collecting would refuse the upload.
        did(10 - index * 4, person, `POST dispute/${id}/evidence/upload`, { fileUrl, description, evidenceType: 'delivery' });
      }
    }
  }

  /** Whose task has ended has said something of the work, except Lin Mu: she has yet to. */
  function rateWork() {
    const words = ['交付清楚，改得也快。', '按时完成，说明写得很细。', '沟通顺畅，下次还会找他。', '多想了一步，省了我们不少事。'];
    for (const task of family(tasks).state.tasks.filter(isFinished)) {
      const publisher = users.get(task.publisherId);
      if (!publisher || publisher.id === linMu.id) continue;
      // The publisher's own view of the completed task says who can be rated, and gives the
      // targetKey that the rating must send back.
      const targets = act(publisher, `GET task/${task.id}/completion`).records('targets');
      for (const [index, target] of targets.entries()) {
        // Picks a text by task and position, so that neighbours differ and every start gives the
        // same words. Task id 6 leaves 2, so its first target gets words[2] and its third words[(2
        // + 2) % 4], which is words[0]. The id is a bigint and has to become a number before the
        // index is added.
        const said = { targetKey: target.text('targetKey'), content: words[(Number(task.id % 4n) + index) % 4], tags: ['沟通顺畅'] };
        // Every third target gets 4 and the others 5: index 2 gets 4, index 3 gets 5 again.
        did(12, publisher, `POST task/${task.id}/rating`, { ...said, rating: index % 3 === 2 ? 4 : 5 });
      }
    }
  }
}

/**
 * A const is not ready before the module has run to its end. That is early enough here, because
 * rateWork reads it only when liveRequests is called.
 */
const isFinished = (task: Task) => ['accepted', 'completed_with_dispute'].includes(stateOf(task));
