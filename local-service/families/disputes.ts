/*
 * Runs a dispute over escrowed money from its opening to its end. Another family describes the
 * subject, either by calling open or by registering with whenAsked how a request begins one.
 * Opening freezes the sum; then the evidence is sealed, a decision splits the sum, and finance
 * carries it out, unless the initiator withdraws while evidence is still collected. Every change
 * of state goes through moveOn, which refuses a step from the wrong state, and this is what keeps
 * money from being released or paid twice. Timers and the platform's controls drive the same
 * functions.
 */
import { createHash } from 'node:crypto';
import { day, timeText } from '#local-service/core/clock.ts';
import type { Call, Core, Endpoints } from '#local-service/core/family.ts';
import type { Fields } from '#local-service/core/fields.ts';
import { priceText, yuanText } from '#local-service/core/money.ts';
import { found, foundIn, refuse } from '#local-service/core/refusal.ts';
import type { User } from '#local-service/core/users.ts';
import { account } from './account/account.ts';
import { im } from './im/im.ts';
import type { About } from './money/books.ts';
import { feeOf, type Order, payments, type Refund, type Settlement } from './money/payments.ts';

interface Subject {
  /** What has the conversation in which both sides read of the dispute. */
  readonly about: About;
  /** Tells the evidence room what is disputed: a node, a whole delivery, an appointment. */
  readonly facts: Readonly<Record<string, bigint | string>>;
  /**
   * Kept apart from the two sides of the money: it decides who may withdraw, while access goes by
   * the order's payer and the seller.
   */
  readonly initiatorId: bigint;
  readonly sellerId: bigint;
  readonly order: Order;
  /**
   * The sum that is frozen, and the upper limit of a refund.
   */
  readonly cents: bigint;
  readonly reason: string;
  readonly remark?: string;
  /** What stood in the records when the dispute began. It is evidence that nobody has to bring. */
  readonly snapshot?: Readonly<Record<string, string | undefined>>;
  /** How long both sides can bring evidence. */
  readonly evidenceDays?: number;
  /** The money has gone where the decision sends it. */
  readonly onDecision: (dispute: Dispute) => void;
  /**
   * Runs once the state is withdrawn and the money is released, so the owner of the subject can
   * put its own records back.
   */
  readonly onWithdrawn: () => void;
}

export interface Dispute extends Subject {
  readonly id: bigint;
  readonly openedAt: number;
  /**
   * Undoes this dispute's freeze. Withdrawing and executing both call it, and a dispute can reach
   * just one of them.
   */
  readonly release: () => void;
  readonly evidence: Evidence[];
  /**
   * The states follow in the order written up to resolved. The way to withdrawn leads from
   * evidence_collecting alone.
   */
  state: 'evidence_collecting' | 'evidence_closed' | 'decided' | 'finance_processing' | 'resolved' | 'withdrawn';
  /**
   * Starts at 1 and grows by one with each change of state, so a resolved dispute is at 5 and a
   * withdrawn one at 2.
   */
  version: number;
  changedAt: number;
  /**
   * Set when the evidence is sealed. A withdrawn dispute has none.
   */
  closedAt?: number;
  decision?: { readonly refund: bigint; readonly reason: string };
  /**
   * Missing when nothing goes back to the payer, just as settlement is missing when everything
   * does.
   */
  refund?: Refund;
  settlement?: Settlement;
}

interface Evidence {
  readonly id: bigint;
  readonly fileUrl: string;
  readonly description: string;
  readonly evidenceType: string;
  readonly evidenceVersion: number;
  readonly contentHash: string;
}

/** Opens a dispute about what the body names, or refuses. */
type Begin = (user: User, body: Fields, reason: string, remark?: string) => Dispute;

const evidenceTimeOf = ({ evidenceDays = 2 }: Subject) => evidenceDays * day;

/** Disputes about money in escrow. It is frozen until the decision moves it, or its initiator takes the dispute back. */
export function disputes({ clock, newId, inDemo, family }: Core) {
  const { freeze, refund, settle } = family(payments);
  const { conversations } = family(im).chat;
  const { notify } = family(account);
  const all: Dispute[] = [];
  const beginnings = new Map<string, Begin>();

  // The freeze happens while the object is built. If it throws, no dispute has entered the list
  // and nobody has been told.
  function open(subject: Subject): Dispute {
    const now = clock.now();
    const dispute: Dispute = {
      ...subject,
      id: newId(),
      openedAt: now,
      release: freeze(subject.order, subject.cents),
      evidence: [],
      state: 'evidence_collecting',
      version: 1,
      changedAt: now,
    };
    all.push(dispute);
    // The evidence is a mere pointer to the snapshot. Its contents are shown by disputeRow.
    if (subject.snapshot) addEvidence(dispute, `snapshot://dispute/${dispute.id}`, '争议发起时的交付与支付记录', 'delivery');
    tell(dispute, '争议已发起', `${priceText(dispute.cents)} 已冻结，请双方在 ${subject.evidenceDays ?? 2} 天内补充证据`);
    // The deadline cannot be called off, so it also fires for disputes that were sealed or
    // withdrawn earlier. seal lets those pass.
    clock.after(evidenceTimeOf(subject), () => seal(dispute));
    inDemo(120_000, () => seal(dispute));
    return dispute;
  }

  function addEvidence({ evidence }: Dispute, fileUrl: string, description: string, evidenceType: string): Evidence {
    // The hash covers address, description and type, so sending the same three again returns the
    // known piece instead of adding one.
    const contentHash = createHash('sha256').update([fileUrl, description, evidenceType].join('\n')).digest('hex');
    const same = evidence.find((known) => known.contentHash === contentHash);
    if (same) return same;
    // Counts earlier pieces with the same address: a file sent again with a new description
    // becomes version 2.
    const evidenceVersion = evidence.filter((known) => known.fileUrl === fileUrl).length + 1;
    const added = { id: newId(), fileUrl, description, evidenceType, evidenceVersion, contentHash };
    evidence.push(added);
    return added;
  }

  // The caller names the state it expects. This must come before any effect on money or notices,
  // so that a refused step leaves nothing half done.
  function moveOn(dispute: Dispute, from: Dispute['state'], to: Dispute['state']) {
    if (dispute.state !== from) refuse(409, '争议状态已变化，请刷新');
    Object.assign(dispute, { state: to, version: dispute.version + 1, changedAt: clock.now() });
  }

  function withdraw(dispute: Dispute) {
    // Moving on first means that a second call is refused before it can release the freeze again.
    moveOn(dispute, 'evidence_collecting', 'withdrawn');
    dispute.release();
    dispute.onWithdrawn();
    tell(dispute, '争议已撤回', '冻结的金额已释放');
  }

  function seal(dispute: Dispute) {
    // Returns quietly where moveOn would refuse, because a late timer is normal and no mistake of
    // a user.
    if (dispute.state !== 'evidence_collecting') return;
    moveOn(dispute, 'evidence_collecting', 'evidence_closed');
    dispute.closedAt = clock.now();
    // Bigint division drops the remainder: of 10_001 cents, 5_000 go back and 5_001 are settled.
    inDemo(30_000, () => decide(dispute, dispute.cents / 2n, '双方各有不足，按完成的部分结算。'));
  }

  function decide(dispute: Dispute, refunded: bigint, reason: string) {
    // Both ends are allowed: 0 leaves the whole sum to the seller's side, and the full sum goes
    // back to the payer. The check precedes moveOn, so a wrong amount leaves the dispute
    // undecided.
    if (refunded < 0n || refunded > dispute.cents) refuse(400, '退款金额超出冻结金额');
    moveOn(dispute, 'evidence_closed', 'decided');
    dispute.decision = { refund: refunded, reason };
    // Worked out for the notice alone. No money moves until execute.
    const { earned, fee } = sharesOf(dispute, refunded);
    const shares = `退回需求方 ${priceText(refunded)}，服务者实收 ${priceText(earned)}，平台佣金 ${priceText(fee)}`;
    tell(dispute, '争议已裁决', `${shares}，等待财务执行`);
    inDemo(15_000, () => execute(dispute));
  }

  /** Finance carries the decision out. It is done when a refund has arrived, too. */
  function execute(dispute: Dispute) {
    const { order, cents, sellerId, decision, release } = dispute;
    moveOn(dispute, 'decided', 'finance_processing');
    const refunded = decision?.refund ?? 0n;
    // The freeze is lifted before the same money is settled or refunded.
    release();
    // With 10_000 cents and 2_500 refunded, 7_500 are settled here and the refund follows. A full
    // refund skips the settlement.
    if (cents > refunded) dispute.settlement = settle(order, cents - refunded, sellerId);
    // With a refund, the dispute waits in finance_processing until the callback reports its
    // arrival. Without one, it is resolved at once.
    if (refunded > 0n) dispute.refund = refund(order, refunded, () => resolve(dispute));
    else resolve(dispute);
  }

  function resolve(dispute: Dispute) {
    moveOn(dispute, 'finance_processing', 'resolved');
    // Called after the state has become resolved, so the subject's owner sees a finished dispute
    // with its decision.
    dispute.onDecision(dispute);
    tell(dispute, '争议已解决', '资金已按裁决执行');
  }

  /** Both sides read it, among their notices and in their conversation. */
  function tell({ id, about, order, sellerId }: Dispute, noticeTitle: string, text: string) {
    // Goes by payer and seller, whichever of them began the dispute.
    for (const userId of [order.payerId, sellerId]) {
      notify(userId, { refBizType: 'dispute', refBizId: id, noticeTitle, noticeBody: `「${about.title}」：${text}。` });
    }
    // The subject may have no conversation. The notices have gone out by then either way.
    const conversation = conversations.about(about.type, about.id);
    if (conversation) conversations.tell(conversation, 0n, `${noticeTitle}：${text}`);
  }

  const disputeOf = (id: bigint) => foundIn(all, (dispute) => dispute.id === id, '争议不存在');
  // Finds the dispute named in the path and lets its two sides through. The endpoints with an id
  // start here, before they look at anything else.
  const disputeIn = ({ user, path }: Call) => {
    const dispute = disputeOf(path.id('id'));
    return [dispute.order.payerId, dispute.sellerId].includes(user.id) ? dispute : refuse(403, '无权访问该争议');
  };

  const endpoints: Endpoints = {
    'POST dispute/create': ({ user, body }) => {
      // The type selects a beginning registered through whenAsked, and a type that nobody
      // registered is refused.
      const begin = found(beginnings.get(body.text('businessType', 'task')), '不支持的争议对象');
      const reason = body.text('reason').trim();
      const remark = body.text('remark', '').trim() || undefined;
      // The reason has been trimmed, so one made of spaces counts as empty. An empty remark has
      // become undefined and passes.
      if (!reason || reason.length > 1_000 || (remark?.length ?? 0) > 2_000) {
        refuse(400, '请填写争议原因，原因不超过 1000 字，说明不超过 2000 字');
      }
      const urls = body.texts('evidenceUrls', []);
      // All addresses are checked before the dispute begins. A bad one found later would leave a
      // dispute open and money frozen behind a refused request.
      for (const url of urls) expectAddress(url);
      const dispute = begin(user, body, reason, remark);
      for (const url of urls) addEvidence(dispute, url, '发起争议时提供', 'other');
      return { disputeId: dispute.id };
    },
    'GET dispute/:id': (call) => disputeRow(disputeIn(call)),
    'POST dispute/:id/evidence/upload': (call) => {
      const dispute = disputeIn(call);
      if (dispute.state !== 'evidence_collecting') refuse(409, '当前争议阶段已结束证据追加');
      const fileUrl = call.body.text('fileUrl');
      const description = call.body.text('description', '');
      expectAddress(fileUrl);
      if (description.length > 512) refuse(400, '证据说明不能超过 512 个字符');
      return { evidenceId: addEvidence(dispute, fileUrl, description, call.body.text('evidenceType')).id };
    },
    'POST dispute/:id/withdraw': (call) => {
      const dispute = disputeIn(call);
      // disputeIn has let both sides in, so the other side has to be turned away here.
      if (dispute.initiatorId !== call.user.id) refuse(403, '只有发起人可以撤回争议');
      withdraw(dispute);
      return { disputeReceiptId: newId() };
    },
  };

  return {
    endpoints,
    open,
    /** The family that holds what disputes of this kind are about says how one begins. */
    whenAsked: (businessType: string, begin: Begin) => void beginnings.set(businessType, begin),
    state: { disputes: all },
    control: {
      /** Its initiator takes it back. */
      withdraw: (id: bigint) => withdraw(disputeOf(id)),
      /** What the platform does: it seals the evidence, decides, and lets finance carry that out. */
      seal: (id: bigint) => seal(disputeOf(id)),
      decide: (id: bigint, refunded: bigint, reason: string) => decide(disputeOf(id), refunded, reason),
      execute: (id: bigint) => execute(disputeOf(id)),
    },
  };
}

function expectAddress(url: string) {
  if (!/^https?:\/\/\S+$/i.test(url)) refuse(400, '证据地址必须是完整的 http 或 https 地址');
}

/** What the provider and the platform get of the frozen money once the publisher has this much back. */
function sharesOf({ cents }: Dispute, refunded: bigint) {
  // The fee is taken from what is left after the refund, and the provider gets the remainder, so
  // the three parts add up to the frozen sum. Of 10_000 cents with 2_500 refunded and a fee of
  // 375, the provider earns 7_125.
  const fee = feeOf(cents - refunded);
  return { earned: cents - refunded - fee, fee };
}

/**
 * Builds the reply both sides read. The subject's facts are spread first, so a fact with the name
 * of a fixed field gives way to it.
 */
function disputeRow(dispute: Dispute) {
  const { id, state, facts, order, cents, openedAt, changedAt, closedAt } = dispute;
  return {
    ...facts,
    disputeId: id,
    workflowState: state,
    workflowVersion: dispute.version,
    ownerUserId: dispute.initiatorId,
    paymentOrderId: order.id,
    reason: dispute.reason,
    remark: dispute.remark,
    createTime: timeText(openedAt),
    updateTime: timeText(changedAt),
    frozenAmount: yuanText(cents),
    freezeStatus: state === 'withdrawn' ? 'released' : 'frozen',
    evidenceSnapshotId: id,
    evidenceSnapshot: {
      标的: dispute.about.title,
      金额: yuanText(cents),
      支付单: order.id,
      发起时间: timeText(openedAt),
      ...dispute.snapshot,
    },
    evidenceDeadline: timeText(openedAt + evidenceTimeOf(dispute)),
    evidenceClosedTime: closedAt && timeText(closedAt),
    evidence: dispute.evidence,
    ...outcomeOf(dispute),
  };
}

/** Of the platform's finance staff, who carry out what others have decided. */
const financeStaffId = 60_012n;

/**
 * Adds the fields about the decision and its execution. Before a decision it returns undefined,
 * and spreading that into the row adds nothing.
 */
function outcomeOf(dispute: Dispute) {
  const { state, cents, decision, refund } = dispute;
  if (!decision) return undefined;
  const { earned, fee } = sharesOf(dispute, decision.refund);
  const isExecuted = state === 'finance_processing' || state === 'resolved';
  // Without a refund there is no transfer to wait for, so this counts as a success. Otherwise it
  // hangs on the arrival of the refund.
  const externalStatus = !refund || refund.arrivedAt ? 'SUCCESS' : 'PROCESSING';
  return {
    decision: {
      decisionType: decision.refund === cents ? 'full_refund' : decision.refund === 0n ? 'provider_win' : 'partial',
      reason: decision.reason,
      frozenAmount: yuanText(cents),
      refundAmount: yuanText(decision.refund),
      providerNetAmount: yuanText(earned),
      commissionAmount: yuanText(fee),
    },
    financeExecution: isExecuted
      ? {
          executionStatus: state === 'resolved' ? 'succeeded' : 'refund_processing',
          financeOperatorUserId: financeStaffId,
          externalStatus,
        }
      : undefined,
    financeRefund: refund && {
      refundPending: !refund.arrivedAt,
      outRefundNo: `RF${refund.id}`,
      acceptedTime: timeText(refund.acceptedAt),
      externalStatus,
    },
  };
}
