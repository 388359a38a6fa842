import { CircleCheck, Star } from 'lucide-react';
import {
  ActionButton,
  ActionForm,
  type DetailPartProps,
  InputText,
  track,
} from '#web/features/capability-appointment/detail/detailParts.tsx';
import { revisionLimitText } from '#web/features/capability-appointment/serviceTerms.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { CheckField } from '#web/shared/ui/CheckField.tsx';
import { PanelHead } from '#web/shared/ui/PanelHead.tsx';
import { NextAction } from '#web/shared/ui/RecordPage.tsx';

/** What the requester makes of a delivery, from a supplement to the review. */

export function SupplementForm({ view }: DetailPartProps) {
  const { deliveryVersion, terms } = view.appointment;
  return (
    <ActionForm view={view} action="request_supplement">
      <PanelHead
        eyebrow="需求方验收"
        title="要求补充交付"
        aside={`当前交付 V${deliveryVersion || 1} · 可修改 ${revisionLimitText(terms, true)}`}
      />
      <InputText
        view={view}
        name="supplement"
        required
        label="补充要求"
        longest={2_000}
        placeholder="明确缺失内容、需要补充的证据和再次验收标准。"
      />
      <div className="tv-formfoot">
        <p className="tv-hint">提交后当前交付不会被覆盖，服务者需生成新版本。</p>
        <ActionButton view={view} action="request_supplement" isSubmit disabled={!view.inputs.supplement.trim()}>
          提交补充要求
        </ActionButton>
      </div>
    </ActionForm>
  );
}

/** The provider is late, and the requester need not wait any longer. */
export function OverdueCancel({ view }: DetailPartProps) {
  const { allowed, amount } = view.appointment;
  if (!allowed.has('overdue_cancel')) return null;
  return (
    <NextAction hint={`服务者仍未交付。你可以单方取消本次预约，已付的 ${moneyText(amount)} 全额原路退回。`}>
      <ActionButton view={view} action="overdue_cancel" look="is-danger">
        超期取消并退款
      </ActionButton>
    </NextAction>
  );
}

/** The acceptance, and more time for it. Without the tick nothing is accepted, so it stands beside the button. */
export function Acceptance({ view }: DetailPartProps) {
  const { controller, appointment, inputs, busy } = view;
  const { deliveryVersion, amount, allowed } = appointment;
  if (!allowed.has('accept')) return null;
  const isChecked = inputs.checkedVersion === deliveryVersion;
  return (
    <NextAction hint={`验收后 ${moneyText(amount)} 结算给服务者，不可再次要求补充。`}>
      <CheckField
        label="我已核对交付说明与成果"
        checked={isChecked}
        disabled={busy !== undefined}
        track={`${track}.checkbox`}
        onChange={(isOn) => controller.edit({ checkedVersion: isOn ? deliveryVersion : undefined })}
      />
      <ActionButton view={view} action="extend_accept">
        延长验收期
      </ActionButton>
      <ActionButton view={view} action="accept" look="is-primary" disabled={!isChecked}>
        验收并结算
      </ActionButton>
    </NextAction>
  );
}

export function ReviewForm({ view }: DetailPartProps) {
  const { controller, inputs, busy } = view;
  return (
    <ActionForm view={view} action="review">
      <PanelHead eyebrow="服务评价" title="评价本次能力服务" aside="验收结算后开放" />
      <div className="tv-choice" role="radiogroup" aria-label="服务评分">
        {[1, 2, 3, 4, 5].map((rating) => (
          <label key={rating}>
            <input
              type="radio"
              name="rating"
              checked={`${rating}` === inputs.rating}
              disabled={busy !== undefined}
              data-track={`${track}.setReviewRating`}
              onChange={() => controller.edit({ rating: `${rating}` })}
            />
            <Star
              className="tv-icon is-small appointment-star"
              fill={rating <= Number(inputs.rating) ? 'currentColor' : 'none'}
              aria-hidden
            />
            {`${rating} 分`}
          </label>
        ))}
      </div>
      <InputText view={view} name="review" label="评价内容（可选）" longest={2_000} placeholder="分享本次服务体验、交付质量和协作感受。" />
      <div className="tv-formfoot">
        <p className="tv-hint">评价提交后写入能力服务统计，不会修改结算结果。</p>
        <ActionButton view={view} action="review" isSubmit look="is-primary">
          提交评价
        </ActionButton>
      </div>
    </ActionForm>
  );
}

export function Closure({ view: { appointment } }: DetailPartProps) {
  const { state, reviewTime, reviewRating, reviewContent } = appointment;
  if (state !== 'completed' || !reviewTime) return null;
  const said = [reviewRating && `${reviewRating} 分`, reviewContent || '需求方未填写文字评价。'];
  return (
    <section className="tv-panel">
      <PanelHead icon={CircleCheck} eyebrow="业务闭环完成" title="本次预约已验收、结算并评价" />
      <p className="tv-lines">{said.filter(Boolean).join(' · ')}</p>
    </section>
  );
}
