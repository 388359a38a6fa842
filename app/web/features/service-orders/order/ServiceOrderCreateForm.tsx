import { type FormEvent, useEffect, useEffectEvent, useState } from 'react';
import { Link, useNavigate } from 'react-router';
import { executionTypeLabel } from '#web/features/agents/integrations/integrationLabels.ts';
import { StructuredInputs, toInputValues } from '#web/features/agents/integrations/StructuredInputs.tsx';
import { readServiceListing } from '#web/features/agents/serviceListing.ts';
import type { Row } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useKeptFields } from '#web/shared/commands/useKeptFields.ts';
import { useKeptText } from '#web/shared/commands/useKeptText.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CheckField } from '#web/shared/ui/CheckField.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { OpenNewRecord } from '#web/shared/ui/commandNotices.tsx';
import { focusFault } from '#web/shared/ui/focusWhenIdle.ts';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { TextArea } from '#web/shared/ui/TextArea.tsx';
import { orderRequestOf } from './orderRequest.ts';

const track = 'pages/AgentServiceOrdersPage';
const longestRequirement = 6000;

/** Where a buyer says what an agent should do. The seller then names a price. */
export function ServiceOrderCreateForm({ listingId }: { readonly listingId: string }) {
  const translate = useTranslate();
  const navigate = useNavigate();
  const {
    data: listing,
    isReading,
    error: readError,
    refresh,
  } = useLatestRead((signal) => readServiceListing(listingId, signal), [listingId], { fallback: '请求失败，请重试；编辑内容已保留' });
  const [requirement = '', write, forget] = useKeptText(`service-requirement:${listingId}`);
  const [inputs = {}, writeInputs, forgetInputs] = useKeptFields(`service-inputs:${listingId}`, toInputValues);
  const [hasConsent, setConsent] = useState(false);
  const [fault, setFault] = useState<string>();
  const command = orderRequestOf(listingId);
  const { busy, held, error, made } = useController(command);
  const isOutside = listing?.isOutside === true;
  const lacksConsent = isOutside && !hasConsent;
  const text = requirement.trim();

  /** What was typed meanwhile, in this window or another, is not part of the order. */
  function forgetSent(wanted: Row | undefined) {
    if (wanted?.requirement !== text) return;
    forget();
    forgetInputs();
  }
  const show = useEffectEvent(() => {
    const taken = command.take();
    // Another window has ordered something else.
    if (!taken || (taken.isOfOtherWindow && taken.command.wanted.requirement !== text)) return;
    forgetSent(taken.command.wanted);
    navigate(`/agents/orders/${taken.record.id}`, { replace: true });
  });
  useEffect(() => {
    if (made) show();
  }, [made]);

  function submit(event: FormEvent<HTMLFormElement>) {
    event.preventDefault();
    const isSound = text !== '' && text.length <= longestRequirement;
    setFault(isSound ? undefined : '请填写1–6000字需求');
    if (!isSound) focusFault(event.currentTarget);
    if (!isSound || !listing) return;
    // The page may have been left meanwhile.
    void command
      .make({ listingId, requirement: text, ...(isOutside && { inputs, thirdPartyDisclosureConfirmed: hasConsent }) })
      .then(() => forgetSent(command.getState().made?.command.wanted));
  }

  return (
    <form className="tv-stack" aria-label={translate('提交服务需求')} onSubmit={submit}>
      <PageBack to={`/agents/services/${pathPart(listingId)}`} label="返回服务详情" />
      <Notice tone="error" text={translate(readError)}>
        <CommandButton text="重新读取服务" track={`${track}.reload`} onPress={refresh} />
        <Link className="tv-button" to="/agents" data-track={`${track}.market`}>
          {translate('查看智能体市场')}
        </Link>
      </Notice>
      <OpenNewRecord command={command} label="上次提交的结果未确认" track={track} />
      {isReading && <LoadingSkeleton variant="rows" count={2} text="正在读取服务…" />}
      {listing && <PageSubject eyebrow="提交服务需求" title={listing.title} text={listing.summary} />}
      <div className="tv-panels">
        <div className="tv-panel">
          {listing && isOutside && (
            <>
              <p>{`${translate('执行来源：')}${translate(executionTypeLabel(listing.executionType))}${translate('。填写内容会发送给服务卖家及该平台。')}`}</p>
              <StructuredInputs fields={listing.inputs} value={inputs} disabled={busy} onChange={writeInputs} />
              <CheckField
                label="我有权提供这些资料，并同意将其发送到声明的第三方平台。"
                checked={hasConsent}
                disabled={busy}
                track={`${track}.consent`}
                onChange={setConsent}
              />
            </>
          )}
          <TextArea
            label="工作需求"
            required
            rows={8}
            longest={longestRequirement}
            placeholder="说明工作目标、希望收到的成果和验收要求"
            value={requirement}
            error={fault}
            disabled={busy}
            track={`${track}.requirement`}
            onChange={write}
          />
          <Notice tone="error" text={held ? '' : translate(error)} />
          <div className="tv-formfoot">
            <p className="tv-hint">
              {lacksConsent && translate('请先勾选资料用途的同意。')}
              {translate('卖家报价后由你确认。提交需求不会付款，也不会启动执行。')}
            </p>
            <CommandButton
              text="提交需求"
              look="is-primary"
              isBusy={busy}
              disabled={!listing || held !== undefined || lacksConsent}
              track={`${track}.create`}
            />
          </div>
        </div>
      </div>
    </form>
  );
}
