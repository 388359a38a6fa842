import { ShieldCheck, ShieldOff } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { AgencySharingConsent } from '#web/features/agency/agencyApi.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useRecordController } from '#web/shared/commands/recordController.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { useFocusOnceShown } from '#web/shared/ui/useFocusOnceShown.ts';
import { ConsentDocument } from './ConsentDocument.tsx';
import { agencyWithdrawEffectText, type SharingChoice, sharingStateOf, sharingTermsOf } from './sharingConsent.ts';
import { createSharingController } from './sharingController.ts';

const track = 'pages/AgencySharingPage';

const buttons = {
  decline: { text: '不同意', busyText: '正在提交', look: '', track: `${track}.run.2`, done: '已记录，不共享。' },
  accept: { text: '同意共享', busyText: '正在提交', look: '', track: `${track}.run.3`, done: '已同意共享。' },
  withdraw: { text: '确认撤回', busyText: '正在撤回', look: 'is-danger is-primary', track: `${track}.run`, done: '已撤回。' },
} satisfies Record<SharingChoice, unknown>;

/** Where users decide whether the agency of their province gets to know them. */
export default function AgencySharingPage() {
  const translate = useTranslate();
  const controller = useRecordController(createSharingController);
  const { data: consent, isReading, readError, busy, outcome } = useController(controller);
  const buttonOf = (choice: SharingChoice) => {
    const { done, ...button } = buttons[choice];
    return (
      <CommandButton
        key={choice}
        {...button}
        isBusy={busy === choice}
        disabled={busy !== '' || isReading}
        onPress={() => controller.choose(choice, done)}
      />
    );
  };
  return (
    <div className="tv-stack">
      <PageSubject
        eyebrow="个人信息共享"
        text="是否向你所在区域的授权代理商提供你的信息，由你单独决定。不同意或撤回都不影响你使用Telvaro管家的其他功能。"
      />
      {!consent && isReading && <LoadingSkeleton variant="detail" count={3} text="正在读取共享状态…" />}
      <Notice tone="error" text={translate(readError)}>
        <CommandButton look="is-small" text="重新加载" disabled={isReading} track={`${track}.load`} onPress={controller.refresh} />
      </Notice>
      {consent && (
        <div className="tv-panels">
          <SharingState consent={consent} />
          <section className="tv-panel">
            <Facts items={[...sharingTermsOf(consent), { label: '撤回', value: withdrawalText, isWide: true }]} />
            {consent.published && <ConsentDocument version={consent.version} onOutdated={controller.refresh} />}
          </section>
          {(consent.published || outcome) && (
            <section className="tv-panel">
              {outcome && <Notice tone={outcome.isError ? 'error' : 'success'} text={translate(outcome.text)} />}
              {consent.published && consent.accepted ? (
                <Withdrawal isBusy={busy !== ''}>{buttonOf('withdraw')}</Withdrawal>
              ) : (
                <div className="tv-buttons is-end">{sharingStateOf(consent).choices.map(buttonOf)}</div>
              )}
            </section>
          )}
        </div>
      )}
    </div>
  );
}

const withdrawalText = '随时可以撤回。撤回后代理商立即看不到你的信息，你会退回总部服务，并且不再被分配给代理商。';

function SharingState({ consent }: { readonly consent: AgencySharingConsent }) {
  const translate = useTranslate();
  const { accepted, assigned, agencyName, version, decidedAt, noAssign, noAssignAt } = consent;
  const { label, sentence, look } = sharingStateOf(consent);
  const Icon = accepted ? ShieldCheck : ShieldOff;
  const facts = [
    { label: '服务方', value: assigned && agencyName ? `「${agencyName}」` : translate('总部') },
    { label: '授权书版本', value: version },
    { label: '最近选择', value: timeText(decidedAt, '') },
    { label: '不再分配给代理商', value: noAssign ? timeText(noAssignAt, translate('是')) : '' },
  ];
  return (
    <Panel
      title={sentence}
      aside={
        <span className={`tv-tag ${look}`}>
          <Icon className="tv-icon is-small" aria-hidden />
          {translate(label)}
        </span>
      }
    >
      <Facts items={facts.filter(({ value }) => value)} />
    </Panel>
  );
}

function Withdrawal({ isBusy, children }: WithdrawalProps) {
  const [isAsking, setAsking] = useState(false);
  if (isAsking) {
    return (
      <WithdrawalQuestion isBusy={isBusy} onLeave={() => setAsking(false)}>
        {children}
      </WithdrawalQuestion>
    );
  }
  return (
    <div className="tv-buttons is-end">
      <CommandButton text="撤回同意" track={`${track}.setConfirmWithdraw.2`} onPress={() => setAsking(true)} />
    </div>
  );
}

interface WithdrawalProps {
  readonly isBusy: boolean;
  /** The button that withdraws. */
  readonly children: ReactNode;
}

/** Says what withdrawing does before it is done. */
function WithdrawalQuestion({ isBusy, onLeave, children }: WithdrawalProps & { readonly onLeave: () => void }) {
  const translate = useTranslate();
  return (
    <>
      <Notice tone="warning" text={translate(agencyWithdrawEffectText)} />
      <div className="tv-buttons is-end">
        <CommandButton
          ref={useFocusOnceShown<HTMLButtonElement>()}
          text="再想想"
          disabled={isBusy}
          track={`${track}.setConfirmWithdraw`}
          onPress={onLeave}
        />
        {children}
      </div>
    </>
  );
}
