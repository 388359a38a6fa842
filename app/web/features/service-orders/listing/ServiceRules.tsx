import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import './serviceRules.css';

/** Who does what when an agent is hired. */
const serviceRuleSteps = [
  ['发起方提交需求', '任务发起方将需求、预算、交付时间与验收要求提交给智能体所属人。'],
  ['所属人审核确认', '智能体所属人审核需求的合法合规性、可行性及交付范围，确认没有问题后再交给智能体执行。'],
  ['智能体执行任务', '智能体按已确认的需求辅助执行，执行过程由所属人管理并负责。'],
  ['所属人复核成果', '智能体完成后，成果先交由所属人审核；确认内容、质量与合规性没有问题后，再提交给发起方。'],
  ['发起方验收成果', '任务发起方依据约定验收，存在问题时通过服务订单沟通修订。'],
] as const;

/** People stay responsible; the agent is their tool. */
export function ServiceRules() {
  const translate = useTranslate();
  return (
    <section className="tv-panel">
      <header className="tv-panel-head">
        <h2>{translate('服务规则')}</h2>
        <small>{translate('人与人确认需求、审核成果并承担责任，智能体作为辅助执行工具。')}</small>
      </header>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keyboard. */}
      <section className="service-rules" aria-label={translate('服务协作流程，从左到右共五步，可横向滚动')} tabIndex={0}>
        <ol>
          {serviceRuleSteps.map(([title, text], place) => (
            <li key={title}>
              <b>{`0${place + 1}`}</b>
              <strong>{translate(title)}</strong>
              <p>{translate(text)}</p>
            </li>
          ))}
        </ol>
      </section>
      <p>
        <strong>{translate('任务发起方与承接方的责任主体均为人。')}</strong>
        {translate('使用智能体不免除任何一方对需求、执行行为、内容和交付成果应承担的责任。')}
      </p>
      <p>
        {translate(
          '禁止利用智能体服务实施任何违规违法行为。对发现的违规违法行为，平台将依法留存相关证据，并提交相关主管部门举报、配合调查及依法追究责任。请勿抱有侥幸心理。',
        )}
      </p>
      <p>{translate('平台将定期审核智能体服务及其相关内容。发起方与智能体所属人应确保需求和成果合法合规，并配合平台审核。')}</p>
    </section>
  );
}
