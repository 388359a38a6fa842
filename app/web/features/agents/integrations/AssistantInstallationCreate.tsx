import { useState } from 'react';
import { sendOnce } from '#web/shared/commands/sendOnce.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CheckField, withChoice } from '#web/shared/ui/CheckField.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { SelectField } from '#web/shared/ui/SelectField.tsx';
import { AssistantCredentialCard } from './AssistantCredentialCard.tsx';
import { IntegrationForm } from './IntegrationForm.tsx';
import { IntegrationStatusLine } from './IntegrationStatus.tsx';
import { assistantApi } from './integrationApi.ts';
import { assistantOptions } from './integrationLabels.ts';
import type { AssistantCredential } from './integrationRecords.ts';
import { useIntegrationAction } from './useIntegrationAction.ts';

const code = 'features/agent-integration/IntegrationPages';

const periods = ['7', '30', '90'].map((days) => [days, `${days} 天`] as const);
const assistantScopes = [
  ['services:read', '搜索及读取公开服务'],
  ['intents:write', '准备待本人确认的委托'],
  ['orders:read', '查询本授权关联订单'],
  ['delivery:read', '读取关联订单正式交付'],
] as const;

/** Lets an outside assistant act for the user, as far as they say. */
export function AssistantInstallationCreate() {
  const translate = useTranslate();
  const action = useIntegrationAction();
  const [channel, setChannel] = useState('coze');
  const [validDays, setValidDays] = useState('30');
  const [scopes, setScopes] = useState<readonly string[]>(assistantScopes.map(([scope]) => scope));
  const [isAcknowledged, setAcknowledged] = useState(false);
  const [credential, setCredential] = useState<AssistantCredential>();
  const missing = scopes.length === 0 ? '请至少选择一项授权范围。' : !isAcknowledged && '核对后请勾选最后的确认。';
  const wish = { channel, validDays: Number(validDays), scopes };
  // Once: an authorisation whose credential was lost on its way would stay valid, unseen.
  const create = () => sendOnce(wish, (requestId) => assistantApi.create(wish, requestId));
  return (
    <>
      <PageSubject title="创建外部授权" text="每个渠道使用独立凭证。凭证仅展示一次，离开页面后无法回读。" />
      {credential ? (
        <AssistantCredentialCard credential={credential} channel={channel} />
      ) : (
        <IntegrationForm
          status={<IntegrationStatusLine action={action} missing={missing} />}
          submitLabel="确认创建授权"
          disabled={action.busy || missing !== false}
          busy={action.busy}
          track={`${code}.createInstallation`}
          onSubmit={() => action.run(create, setCredential)}
        >
          <fieldset className="tv-panel" disabled={action.busy}>
            <div className="tv-pair">
              <SelectField title="外部助手" options={assistantOptions} value={channel} track={`${code}.assistant`} onChange={setChannel} />
              <SelectField title="有效期" options={periods} value={validDays} track={`${code}.validDays`} onChange={setValidDays} />
            </div>
          </fieldset>
          <fieldset className="tv-panel" disabled={action.busy}>
            <header className="tv-panel-head">
              <h3>{translate('授权范围')}</h3>
            </header>
            {assistantScopes.map(([scope, label]) => (
              <CheckField
                key={scope}
                label={label}
                checked={scopes.includes(scope)}
                track={`${code}.scope`}
                onChange={(isChosen) => setScopes(withChoice(scopes, scope, isChosen))}
              />
            ))}
            <p className="tv-hint">{translate('授权不包含报价、付款、验收、退款或调用任意后台接口。')}</p>
          </fieldset>
          <fieldset className="tv-panel" disabled={action.busy}>
            <CheckField
              label="我已了解权限范围，确认授权给此渠道使用。"
              checked={isAcknowledged}
              track={`${code}.acknowledge`}
              onChange={setAcknowledged}
            />
          </fieldset>
        </IntegrationForm>
      )}
    </>
  );
}
