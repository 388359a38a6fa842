import { Check, Globe, Lock } from 'lucide-react';
import type { ReactNode } from 'react';
import { Link, NavLink } from 'react-router';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { keepInView } from '#web/shared/ui/CatalogTabs.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { stepsUntil } from '#web/shared/ui/StepList.tsx';
import type { HealthDeviceTruth } from './useHealthDevices.ts';

const track = 'features/health/HealthUi';

const healthRouteTabs = [
  ['/health/watch', '健康状态'],
  ['/health/assessment', '健康自评'],
  ['/health/plan', '今日计划'],
  ['/health/checkin', '健康打卡'],
  ['/health/reports', '单次报告'],
  ['/health/devices', '设备与授权'],
  ['/health/emergency-contacts', '紧急联系人'],
  ['/health/plaza', '健康广场'],
] as const;

const visibilities = {
  private: { text: '仅自己可见', Icon: Lock },
  public: { text: '匿名公开摘要', Icon: Globe },
};

interface HealthHeadingProps {
  readonly eyebrow: string;
  /** Where neither the top bar nor the tabs say it. */
  readonly title?: string;
  readonly description: string;
  readonly visibility?: keyof typeof visibilities;
  /** How far things are today, or the way to read them again. */
  readonly children?: ReactNode;
}

/** The ways between the health pages, and what this one is for. */
export function HealthHeading({ eyebrow, title, description, visibility = 'private', children }: HealthHeadingProps) {
  const translate = useTranslate();
  const { text, Icon } = visibilities[visibility];
  return (
    <>
      <div className="tv-pagehead">
        <nav ref={showCurrentTab} className="tv-tabs" aria-label={translate('身心健康导航')}>
          {healthRouteTabs.map(([to, label]) => (
            <NavLink key={to} to={to} data-track={`${track}.NavLink`}>
              {translate(label)}
            </NavLink>
          ))}
        </nav>
      </div>
      <PageSubject eyebrow={eyebrow} title={title} text={description}>
        {children}
        <span className="tv-tag">
          <Icon className="tv-icon is-small" aria-hidden />
          {translate(text)}
        </span>
      </PageSubject>
    </>
  );
}

const showCurrentTab = (tabs: HTMLElement | null) => keepInView(tabs?.querySelector<HTMLElement>('[aria-current]') ?? null);

const healthFlowSteps = [
  { key: 'assessment', label: '健康自评', note: '记录当下状态', to: '/health/assessment' },
  { key: 'plan', label: '今日计划', note: '生成低负担行动', to: '/health/plan' },
  { key: 'checkin', label: '健康打卡', note: '一天可记录多次', to: '/health/checkin' },
  { key: 'report', label: '单次报告', note: '每次打卡独立生成', to: '/health/reports' },
] as const;

/** Where a page stands in the round of a day. */
export function HealthFlowBar({ current }: { readonly current: (typeof healthFlowSteps)[number]['key'] }) {
  const translate = useTranslate();
  const position = healthFlowSteps.findIndex(({ key }) => key === current);
  return (
    <nav className="tv-steps" aria-label={translate('健康闭环')}>
      {stepsUntil(healthFlowSteps, position).map(({ key, label, note, to, status }, at) => (
        <Link
          key={key}
          to={to}
          className={`is-${status}`}
          aria-current={status === 'active' ? 'step' : undefined}
          data-track={`${track}.NavLink.2`}
        >
          <span className="tv-step-mark">{status === 'complete' ? <Check className="tv-icon" aria-hidden /> : at + 1}</span>
          <span>
            {translate(label)}
            <br />
            <small className="tv-muted">{translate(note)}</small>
          </span>
        </Link>
      ))}
    </nav>
  );
}

export function HealthBoundaryNotice() {
  const translate = useTranslate();
  return (
    <section className="tv-panel">
      <p className="tv-hint">
        <strong>{translate('日常状态参考，不是医疗诊断')}</strong>
        <br />
        {translate('个人原始健康数据默认不进入公开社区；需要诊断或治疗时，请咨询专业医务人员。')}
      </p>
    </section>
  );
}

/** How many real devices there are behind the figures. Without a `truth` nobody knows yet. */
export function HealthDeviceTruthPanel({ truth }: { readonly truth: HealthDeviceTruth | undefined }) {
  const translate = useTranslate();
  const { title, text, link, code } = truthTexts(truth);
  return (
    <section className="tv-panel">
      <div>
        <strong>{translate(title)}</strong>
        <p className="tv-hint">{translate(text)}</p>
      </div>
      <Link className="tv-button is-link" to="/health/devices" data-track={`${track}.${code}`}>
        {translate(link)}
      </Link>
    </section>
  );
}

function truthTexts(truth: HealthDeviceTruth | undefined) {
  const toDevices = { link: '查看设备与授权', code: 'NavLink.3' };
  if (!truth) return { title: '还没有读到设备状态', text: '读取成功后，这里会显示已绑定、已授权和在线的设备。', ...toDevices };
  const { total, consented, online } = truth;
  if (total === 0) {
    const text = '当前不会展示心率、血氧、步数或睡眠数值。绑定并授权后才读取真实设备数据。';
    return { title: '尚未绑定健康设备', text, ...toDevices };
  }
  return {
    title: `${total} 台真实绑定设备`,
    text: `${consented} 台已授权，${online} 台当前在线；未授权设备不会读取健康数据。`,
    link: '管理设备',
    code: 'NavLink.4',
  };
}

/** Says in a panel that there is nothing, and why. Only after a reading that succeeded. */
export function HealthNothing({ title, text }: { readonly title: string; readonly text: string }) {
  const translate = useTranslate();
  return (
    <div>
      <strong>{translate(title)}</strong>
      <p className="tv-hint">{translate(text)}</p>
    </div>
  );
}

interface HealthErrorLineProps {
  readonly message: string;
  /** For what can be read again. */
  readonly onRetry?: () => unknown;
}

export function HealthErrorLine({ message, onRetry }: HealthErrorLineProps) {
  const translate = useTranslate();
  return (
    <Notice tone="error" text={translate(message)}>
      {onRetry && <CommandButton look="is-small" text="重新读取" track={`${track}.retry`} onPress={onRetry} />}
    </Notice>
  );
}
