import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Disclosure } from '#web/shared/ui/Disclosure.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import type { CapabilityController } from './capabilityController.ts';
import { type CapabilityWork, capabilityReviewLabel, type ReviewStanding, reviewCodes, standingOf } from './review/reviewStanding.ts';

interface CapabilityReviewPanelProps {
  readonly controller: CapabilityController;
  /** Leads to where the content is mended. Absent when it stands below. */
  readonly onRepair?: () => void;
}

const track = 'features/capability-publish/CapabilityPublishWorkspace';

/** How far the reviews of card and package are, and what can be done about them. */
export function CapabilityReviewPanel({ controller, onRepair }: CapabilityReviewPanelProps) {
  const translate = useTranslate();
  const { session, form, busy, phase } = useController(controller);
  const standing = standingOf(session);
  if (!session || !isReviewWorthShowing(session)) return null;
  const { card, pack } = session;
  const isBlocked = busy !== '' || phase !== 'ready';
  const history = card?.reviewHistory ?? [];
  return (
    <section className="tv-panel" aria-label={translate('审核进度')}>
      <header className="tv-panel-head">
        <h2>{translate(headingOf(standing, form.scopeType))}</h2>
        <p>{form.capabilityName}</p>
      </header>
      <Facts
        look="is-rows"
        items={[
          { label: '能力卡', value: reviewText(card) },
          { label: '主服务包', value: reviewText(pack) },
        ]}
      />
      {standing.rejected && standing.inReview && (
        <p className="tv-hint">{translate('退回的内容要等其余部分审完才能修改；撤回待审对象后可以马上修改。')}</p>
      )}
      <div className="tv-buttons">
        <CommandButton
          look="is-small"
          text="刷新进度"
          disabled={busy !== ''}
          track={`${track}.refreshPublishProgress`}
          onPress={controller.refreshProgress}
        />
        {standing.inReview && (
          <CommandButton
            look="is-small"
            text="撤回待审对象"
            disabled={isBlocked}
            track={`${track}.withdrawCapabilityReview`}
            onPress={() => controller.review('withdraw')}
          />
        )}
        {onRepair && standing.rejected && standing.workspaceEditable && (
          <CommandButton
            look="is-small"
            text={standing.packageOnly ? '修改主服务包' : '修改退回内容'}
            disabled={isBlocked}
            track={`${track}.openForm`}
            onPress={onRepair}
          />
        )}
        {standing.bothApproved && !standing.listed && (
          <CommandButton
            look="is-small is-primary"
            text="确认上架范围"
            disabled={isBlocked}
            track={`${track}.publishCapabilityCard`}
            onPress={() => controller.review('publish')}
          />
        )}
      </div>
      {history.length > 0 && (
        <Disclosure title="能力卡审核记录">
          <ul>
            {history.map(({ id, submitNo, reviewStatus, rejectReason }) => (
              <li key={id}>
                {translate('第 ')}
                {submitNo}
                {translate(' 轮 · ')}
                {translate(capabilityReviewLabel(reviewStatus))} {rejectReason}
              </li>
            ))}
          </ul>
        </Disclosure>
      )}
    </section>
  );

  function reviewText(reviewed: CapabilityWork['card']): string {
    const reason = reviewed?.reviewStatus === reviewCodes.rejected && reviewed.rejectReason;
    return translate(capabilityReviewLabel(reviewed?.reviewStatus)) + (reason ? ` · ${reason}` : '');
  }
}

/** A card that nobody has submitted has nothing to tell. */
export function isReviewWorthShowing(session: CapabilityWork | undefined): session is CapabilityWork {
  const { cardEditable, packageEditable } = standingOf(session);
  const isSubmitted = [session?.card, session?.pack].some((reviewed) => reviewed && reviewed.reviewStatus !== reviewCodes.none);
  return session !== undefined && session.capabilityId !== '' && (isSubmitted || !(cardEditable || packageEditable));
}

function headingOf({ listed, bothApproved, inReview, rejected }: ReviewStanding, scopeType: number): string {
  if (listed) return scopeType === 1 ? '已按私有范围发布' : '已上架能力市场';
  if (bothApproved) return '审核通过，可以上架';
  if (inReview) return '已提交审核';
  return rejected ? '请修改退回的内容' : '发布进度';
}
