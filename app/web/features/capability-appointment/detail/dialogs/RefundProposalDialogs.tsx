import { type DetailPartProps, InputText, track } from '#web/features/capability-appointment/detail/detailParts.tsx';
import { negotiationSplit, refundProposalHint } from '#web/features/capability-appointment/detail/refundProposals.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { FormField } from '#web/shared/ui/FormField.tsx';
import { MoneyInput } from '#web/shared/ui/MoneyInput.tsx';
import { Agreement, type DialogTable, Snapshot } from './AppointmentDialog.tsx';

/** A refund of a part: one side proposes it, the other one answers. */
export const refundProposalDialogs = {
  propose_refund(view) {
    const { controller, appointment, inputs, busy } = view;
    return {
      eyebrow: '协商退款',
      title: '提出一个退款金额',
      description: '对方在答复期内同意后，服务端会把这笔钱原路退回需求方，并按剩余金额向服务者结算。提交只是提议，不会立即动钱。',
      buttons: ['暂不协商', '提交退款方案'],
      children: (
        <>
          <Snapshot items={[['本单实付', moneyText(appointment.amount)]]} />
          <FormField title="退还需求方的金额（元）" required isGroup hint={refundProposalHint(appointment.paidAmount, inputs.refundAmount)}>
            <MoneyInput
              label="退还需求方的金额（元）"
              value={inputs.refundAmount}
              placeholder="大于 0 且不超过实付金额，最多两位小数"
              disabled={busy !== undefined}
              data-track={`${track}.refundAmount`}
              onChange={(refundAmount) => controller.edit({ refundAmount })}
            />
          </FormField>
          <InputText
            view={view}
            name="refundReason"
            required
            label="协商理由"
            placeholder="说明哪部分没有完成、为什么退这个金额，至少 5 个字。"
          />
          <p className="tv-hint">不需要退款时直接验收即可；需要全额退款请用「终止并退款」或走争议流程。</p>
        </>
      ),
    };
  },
  accept_refund_proposal(view) {
    const { amount, negotiation } = view.appointment;
    return {
      danger: true,
      eyebrow: '答复协商退款',
      title: '同意这个退款方案',
      description: '同意后服务端在同一个事务里执行：协商金额原路退回需求方，剩余金额按结算规则向服务者放款。本次协商不可撤销。',
      buttons: ['再看看', '同意并执行'],
      children: (
        <>
          <Split view={view} label="退还需求方" />
          <p className="tv-hint">
            {`实付 ${moneyText(amount)}；结算给服务者的是含平台佣金的结算基数，服务者实得以结算凭证为准。 退款到账仍需支付渠道与平台账务核对。`}
          </p>
          {negotiation?.reason && <Snapshot items={[['对方给出的理由', negotiation.reason]]} />}
          <Agreement view={view}>我已核对退款金额与结算金额，同意立即执行本方案。</Agreement>
        </>
      ),
    };
  },
  reject_refund_proposal: (view) => ({
    eyebrow: '答复协商退款',
    title: '不同意这个退款方案',
    description: '仅否决本次方案，预约回到原来的履约进度，资金状态不变，也不发起退款。双方之后仍可提出新的方案。',
    buttons: ['返回核对', '不同意并说明'],
    children: (
      <>
        <Split view={view} label="对方提出退还需求方" />
        <InputText
          view={view}
          name="refundRefusal"
          required
          label="不同意的原因"
          placeholder="说明分歧在哪里、你能接受的金额是多少，至少 5 个字。"
        />
      </>
    ),
  }),
  withdraw_refund_proposal(view) {
    const { reason, expiresAt } = view.appointment.negotiation ?? {};
    return {
      eyebrow: '撤回协商退款',
      title: '撤回我提出的退款方案',
      description: '撤回后本次提议作废，预约回到原来的履约进度，资金状态不变；之后仍可提出新的方案。',
      buttons: ['暂不撤回', '撤回退款提议'],
      children: (
        <>
          <Split view={view} label="撤回的方案：退还需求方" />
          <p className="tv-hint">{[reason || '本次提议未填写理由', expiresAt && `答复期至 ${expiresAt}`].filter(Boolean).join(' · ')}</p>
        </>
      ),
    };
  },
} satisfies DialogTable;

function Split({ view: { appointment }, label }: DetailPartProps & { readonly label: string }) {
  const split = negotiationSplit(appointment.negotiation, appointment);
  return (
    <Snapshot
      items={[
        [label, moneyText(split?.refundAmount)],
        ['结算给服务者', moneyText(split?.settleAmount)],
      ]}
    />
  );
}
