import type { ReactNode } from 'react';
import { FdeButton } from '#web/features/cloud-fde/FdeButton.tsx';
import { FdeField } from '#web/features/cloud-fde/FdeField.tsx';
import { serviceNow } from '#web/shared/api/serviceClock.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { Disclosure } from '#web/shared/ui/Disclosure.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { SelectField } from '#web/shared/ui/SelectField.tsx';
import { StepList, stepsUntil } from '#web/shared/ui/StepList.tsx';
import { DemoExam, isDemo } from './DemoContent.tsx';
import { certificationLabel, isValid } from './fdeLabels.ts';
import { mayTakeExam, type WorkspaceViewProps } from './workspaceController.ts';

const steps = [
  { key: 'external', label: '外部 FDE 认证' },
  { key: 'platform', label: '场景实操' },
];

/** What makes a user a provider: a certificate from elsewhere, then an exam on the platform. Only the step that is due stands open. */
export function CertificationView({ controller, home }: WorkspaceViewProps) {
  const { externalStatus, externalExpires, platformStatus, platformExpires } = home.certification;
  const now = new Date(serviceNow());
  const isExamPassed = isValid(platformStatus, platformExpires, now);
  const passed = !isValid(externalStatus, externalExpires, now) ? 0 : isExamPassed ? 2 : 1;
  return (
    <>
      <StepList steps={stepsUntil(steps, passed)} />
      <div className="tv-panels">
        <StepPanel
          title="1. 外部 FDE 认证"
          text={`当前状态：${certificationLabel(externalStatus, externalExpires, now)}${externalExpires && ` · 有效至 ${externalExpires}`}`}
          isDue={passed === 0}
        >
          <Certificate controller={controller} home={home} />
        </StepPanel>
        <StepPanel
          title="2. Telvaro云 FDE 场景实操"
          text={`当前状态：${certificationLabel(platformStatus, platformExpires, now)}${platformExpires && ` · 复审截至 ${platformExpires}`}`}
          isDue={passed === 1}
        >
          <Exam controller={controller} home={home} />
        </StepPanel>
        {isDemo(home) && <DemoExam controller={controller} />}
      </div>
      <p className="tv-hint">外部核验通过后才解锁平台考核，平台评审通过且资质有效后才能接新服务；到期需复审，原任务不能遗弃。</p>
    </>
  );
}

interface StepPanelProps {
  readonly title: string;
  readonly text: string;
  readonly isDue: boolean;
  readonly children: ReactNode;
}

const StepPanel = ({ title, text, isDue, children }: StepPanelProps) =>
  isDue ? (
    <Panel title={title} text={text}>
      {children}
    </Panel>
  ) : (
    <section className="tv-panel">
      <Disclosure title={title} note={text}>
        <div className="tv-stack">{children}</div>
      </Disclosure>
    </section>
  );

function Exam({ controller, home }: WorkspaceViewProps) {
  const isLocked = home.certification.externalStatus !== 'approved';
  return (
    <>
      <p className="tv-hint">请用模拟或已获授权的资料，完成一个真实问题场景，并提供下面四项证据。</p>
      <FdeField controller={controller} name="problem" title="如何澄清问题并交付可用结果" rows={3} disabled={isLocked} />
      <FdeField controller={controller} name="prompt" title="如何示范并引导用户向 AI 提问" rows={3} disabled={isLocked} />
      <FdeField controller={controller} name="explanation" title="如何解释结果、核对依据并指出不确定性" rows={3} disabled={isLocked} />
      <FdeField controller={controller} name="followup" title="如何陪用户试用、回访和继续修正" rows={3} disabled={isLocked} />
      <div className="tv-buttons is-end">
        <FdeButton
          controller={controller}
          name="takeExam"
          text="提交场景实操评审"
          look={isLocked ? '' : 'is-primary'}
          disabled={!mayTakeExam(home)}
        />
      </div>
    </>
  );
}

function Certificate({ controller, home: { certification, rules } }: WorkspaceViewProps) {
  const { externalStatus, reviewNote } = certification;
  const { draft, busy } = useController(controller);
  return (
    <>
      <Facts
        look="is-rows"
        items={[
          { label: '平台认可', value: rules.acceptedCertificates.join('、') || '—' },
          ...(reviewNote ? [{ label: '评审反馈', value: reviewNote }] : []),
        ]}
      />
      <SelectField
        title="证书名称"
        value={draft.certificateName || (rules.acceptedCertificates[0] ?? '')}
        options={rules.acceptedCertificates.map((name) => [name, name])}
        disabled={busy !== undefined}
        track="features/cloud-fde/Certificate.choose"
        onChange={(certificateName) => controller.edit({ certificateName })}
      />
      <div className="tv-pair">
        <FdeField controller={controller} name="holderName" title="证书持有人" />
        <FdeField controller={controller} name="certificateNumber" title="证书编号" />
      </div>
      <div className="tv-pair">
        <FdeField controller={controller} name="verificationUrl" title="官方 HTTPS 核验链接" type="url" />
        <FdeField controller={controller} name="expires" title="证书有效截止日期" type="date" />
      </div>
      <div className="tv-formfoot">
        <p className="tv-hint">重新提交证书将暂停新接单，需重新核验与平台评审。仅上传证书不代表核验通过。</p>
        <FdeButton controller={controller} name="certify" text="提交证书核验" look={externalStatus === 'approved' ? '' : 'is-primary'} />
      </div>
    </>
  );
}
