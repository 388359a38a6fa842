import { CircleCheck } from 'lucide-react';
import type { AgencyApplication } from '#web/features/agency/agencyApi.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useRecordController } from '#web/shared/commands/recordController.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { stateInWords } from '#web/shared/format/statusLabels.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { toldByNotices, useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { type Fact, Facts } from '#web/shared/ui/Facts.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { ApplicationFields, UnsentApplication } from './ApplicationFields.tsx';
import { createApplicationController } from './applicationController.ts';
import { knownMobile, subjectLabels } from './applicationForm.ts';

/** Where users apply for the agency of a province, and see what became of it. `mobile`: as their profile has it. */
export function AgencyApplications({ mobile }: { readonly mobile: string }) {
  const translate = useTranslate();
  const controller = useRecordController(createApplicationController);
  const { data, isReading, readError, busy, outcome } = useController(controller);
  // Until there is one, nobody else has a part in it, and a reading would hold up who is about to apply.
  useAutoRefresh(controller.refresh, () => busy === '' && data?.current !== undefined, toldByNotices);
  const refusal = translate(outcome?.text ?? '');
  const earlier = data?.history.filter(({ id }) => id !== data.current?.id) ?? [];
  return (
    <div className="tv-stack">
      <PageSubject eyebrow="区域代理" text="Telvaro按省级区域招募代理商，每个省只签约一家。留下联系方式和意向省份，总部会与你线下沟通。" />
      {!data && isReading && <LoadingSkeleton variant="detail" count={2} text="正在读取代理申请…" />}
      <Notice tone="error" text={translate(readError)}>
        <CommandButton
          look="is-small"
          text="重新加载"
          disabled={isReading}
          track="pages/AgencyApplyPage.load"
          onPress={controller.refresh}
        />
      </Notice>
      {data?.current && (
        <>
          {/* Another window was faster: the application that was found is shown below. */}
          <Notice tone="warning" text={refusal} />
          {busy === '' && <UnsentApplication application={data.current} mobile={knownMobile(data.accountMobile, mobile)} />}
          <OpenApplication application={data.current} />
        </>
      )}
      {data && !data.current && (
        <div className="tv-columns">
          <ApplicationFields
            provinces={data.provinces}
            mobile={knownMobile(data.accountMobile, mobile)}
            isSending={busy !== ''}
            isReading={isReading}
            error={refusal}
            onEdit={controller.clearOutcome}
            onSubmit={controller.apply}
          />
          <WhatFollows />
        </div>
      )}
      {earlier.length > 0 && <EarlierApplications applications={earlier} />}
    </div>
  );
}

const states = new Map([
  ['pending', { label: '待联系', look: 'is-warning' }],
  ['contacted', { label: '已联系', look: 'is-info' }],
  ['signed', { label: '已签约', look: 'is-success' }],
  ['declined', { label: '未合作', look: '' }],
]);

const stateText = ({ status, statusLabel }: AgencyApplication) => statusLabel || states.get(status)?.label || stateInWords(status, '—');
const sentText = ({ createTime }: AgencyApplication) => `提交于 ${timeText(createTime)}`;
const subjectText = ({ subjectType }: AgencyApplication) => new Map(Object.entries(subjectLabels)).get(subjectType) ?? (subjectType || '—');
const hiddenPhone = (phone: string) => phone.replace(/^(\d{3})\d{4}(\d{4})$/, '$1****$2');

function OpenApplication({ application }: { readonly application: AgencyApplication }) {
  const translate = useTranslate();
  const { province, contactName, contactPhone, companyName, wechat, intro, followRemark } = application;
  const facts: Fact[] = [
    { label: '意向省份', value: province },
    { label: '联系人', value: contactName },
    { label: '联系电话', value: hiddenPhone(contactPhone) },
    { label: '主体类型', value: translate(subjectText(application)) },
    { label: '企业名称', value: companyName },
    { label: '微信号', value: wechat },
    { label: '资源与优势', value: intro, isWide: true },
    { label: '总部备注', value: followRemark, isWide: true },
  ];
  return (
    <div className="tv-panels">
      <Panel
        title={stateText(application)}
        text={sentText(application)}
        aside={
          <span className="tv-tag is-success">
            <CircleCheck className="tv-icon is-small" aria-hidden />
            {translate('已提交')}
          </span>
        }
      >
        <Facts items={facts.filter(({ value }) => value)} />
        <p className="tv-hint">{translate('总部会尽快与你联系，代理合同线下签订；提交申请不会开通代理身份。')}</p>
      </Panel>
    </div>
  );
}

const whatFollows = [
  '申请只用于总部了解你的合作意向，提交后不会开通代理身份，也不会绑定客户或产生收益。',
  '总部会通过你留的电话联系你，代理合同线下签订。',
  '同一时间只能有一条处理中的申请，提交后不能撤回。',
];

function WhatFollows() {
  const translate = useTranslate();
  return (
    <aside className="tv-panels">
      <Panel title="提交之后">
        {whatFollows.map((text) => (
          <p key={text}>{translate(text)}</p>
        ))}
      </Panel>
    </aside>
  );
}

function EarlierApplications({ applications }: { readonly applications: readonly AgencyApplication[] }) {
  const translate = useTranslate();
  return (
    <div className="tv-panels">
      <Panel title="历史申请" text="状态由总部线下跟进后记录">
        <ul className="tv-rows">
          {applications.map((application) => (
            <li key={application.id} className="tv-row">
              <div className="tv-row-main">
                <strong>{`${application.province} · ${translate(subjectText(application))}`}</strong>
                <small>{sentText(application)}</small>
              </div>
              <div className="tv-row-end">
                <span className={`tv-tag ${states.get(application.status)?.look ?? ''}`}>{translate(stateText(application))}</span>
              </div>
            </li>
          ))}
        </ul>
      </Panel>
    </div>
  );
}
