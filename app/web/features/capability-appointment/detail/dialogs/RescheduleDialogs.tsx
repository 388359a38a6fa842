import { stateBeforeReschedule } from '#web/features/capability-appointment/detail/appointmentActions.ts';
import { InputText, track } from '#web/features/capability-appointment/detail/detailParts.tsx';
import { agreedTimeText, proposedTimeText, rescheduleMinimumTime } from '#web/features/capability-appointment/detail/detailTexts.ts';
import { TextField } from '#web/shared/ui/TextField.tsx';
import { type DialogTable, Snapshot } from './AppointmentDialog.tsx';

/** Another time for the appointment, or more time for its acceptance. */
export const rescheduleDialogs = {
  propose_reschedule(view) {
    const { controller, appointment, inputs, busy } = view;
    return {
      eyebrow: '协商改期',
      title: '向需求方提出新的预约时间',
      description: '提交后原预约时间保持有效，资金状态不变；只有需求方接受后，新时间才会生效。',
      buttons: ['暂不改期', '提交改期提议'],
      children: (
        <>
          <Snapshot items={[['当前预约时间', appointment.expectedTime || '双方待约定']]} />
          <TextField
            title="建议新时间"
            required
            type="datetime-local"
            min={rescheduleMinimumTime()}
            max="9999-12-31T23:59"
            disabled={busy !== undefined}
            value={inputs.newTime}
            track={`${track}.newTime`}
            onChange={(newTime) => controller.edit({ newTime })}
          />
          <InputText view={view} name="rescheduleReason" required label="改期原因" placeholder="说明时间冲突和建议安排，至少 5 个字。" />
          <p className="tv-hint">本动作只生成一条不可变的改期提议，不修改资金，不覆盖原预约时间。</p>
        </>
      ),
    };
  },
  accept_reschedule: (view) => ({
    eyebrow: '需求方确认',
    title: '接受服务者提出的新时间',
    description: '确认后新时间由服务端生效，原时间和本次协商会保留在预约记录中。',
    buttons: ['继续考虑', '接受新时间'],
    children: (
      <>
        <Snapshot
          items={[
            ['原预约时间', agreedTimeText(view.appointment)],
            ['生效后时间', proposedTimeText(view.appointment)],
          ]}
        />
        <p className="tv-hint">{view.appointment.rescheduleReason || '改期原因待服务端回读'}</p>
      </>
    ),
  }),
  reject_reschedule: (view) => ({
    eyebrow: '需求方确认',
    title: '拒绝本次改期提议',
    description: '仅拒绝本次时间调整，预约恢复原时间继续等待服务者处理，不取消预约，也不发起退款。',
    buttons: ['返回核对', '拒绝并恢复原时间'],
    children: (
      <>
        <Snapshot items={[['继续执行的原预约时间', agreedTimeText(view.appointment)]]} />
        <InputText view={view} name="rescheduleRefusal" required label="拒绝原因" placeholder="说明无法接受新时间的原因，至少 5 个字。" />
      </>
    ),
  }),
  withdraw_reschedule(view) {
    const { appointment } = view;
    const proposal = [`撤回的改期提议：${proposedTimeText(appointment)}`, appointment.rescheduleReason];
    return {
      eyebrow: '服务者撤回',
      title: '撤回本次改期申请',
      description: `撤回后预约恢复为「${stateBeforeReschedule(appointment)}」，原约定时间继续有效，资金状态不变；需求方会收到撤回通知。之后仍可重新发起改期。`,
      buttons: ['暂不撤回', '撤回改期申请'],
      children: (
        <>
          <Snapshot items={[['继续执行的原预约时间', agreedTimeText(appointment)]]} />
          <p className="tv-hint">{proposal.filter(Boolean).join(' · ')}</p>
        </>
      ),
    };
  },
  extend_accept(view) {
    const { extraDays, deadline } = view.appointment;
    return {
      eyebrow: '需求方延长验收',
      title: `延长验收期 ${extraDays} 天`,
      description: '每单只能延长一次，延长后本单不能再申请。到期仍未处理时，系统会代为验收并向服务者放款。',
      buttons: ['暂不延长', `延长 ${extraDays} 天`],
      children: (
        <>
          <Snapshot items={[['当前自动验收时间', deadline?.at ?? '待服务端回读']]} />
          <p className="tv-hint">
            延长只影响自动验收时间，不改变交付版本、资金状态和可执行动作；新的自动验收时间以延长后的服务端回读为准。
          </p>
        </>
      ),
    };
  },
} satisfies DialogTable;
