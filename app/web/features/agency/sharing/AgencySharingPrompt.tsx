import { Share2 } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { Link } from 'react-router';
import { agencyApi } from '#web/features/agency/agencyApi.ts';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { useTopDialog } from '#web/shared/ui/topDialog.ts';
import { agencySharingChoiceText, sharingTermsOf } from './sharingConsent.ts';
import { createSharingController } from './sharingController.ts';
import './sharing.css';

/** For whom the question was put since the page was loaded. Nobody is asked twice, wherever they go in between. */
let agencySharingPromptAsked = '';

const track = 'features/agency/AgencySharingPrompt';
const texts = {
  accept: '已同意向区域代理商共享信息，可随时在「区域代理商信息共享」撤回。',
  decline: '已记录你的选择：不共享。你可以照常使用全部功能。',
};

/** Asks a user once whether the agency of their province may know them, when the service wants it asked. */
export function AgencySharingPrompt({ userId }: { readonly userId: string }) {
  const translate = useTranslate();
  const [controller] = useState(createSharingController);
  const { data: consent, busy, outcome } = useController(controller);
  const [phase, setPhase] = useState<'quiet' | 'due' | 'open'>('quiet');
  const otherDialog = useTopDialog();
  const heading = useRef<HTMLHeadingElement>(null);

  useEffect(() => {
    if (agencySharingPromptAsked === userId) return;
    let isShown = true;
    void controller.refresh().then((read) => {
      if (!isShown || !read?.needsPrompt) return;
      agencySharingPromptAsked = userId;
      setPhase('due');
    });
    return () => {
      isShown = false;
    };
  }, [controller, userId]);

  // Agreements that everybody must accept come first.
  if (phase === 'due' && !otherDialog) setPhase('open');

  useEffect(() => {
    if (phase !== 'open') return;
    const lookForChoice = async () => {
      if (!(await agencyApi.getSharing()).needsPrompt) setPhase('quiet');
    };
    // It may have been made in another window.
    return pollWhileVisible({ tick: lookForChoice, onFocus: true });
  }, [phase]);

  /** Whoever has not chosen is asked again at the next visit. */
  const dismiss = () => {
    agencySharingPromptAsked = '';
    setPhase('quiet');
  };
  const choose = async (choice: keyof typeof texts) => {
    if (await controller.choose(choice, texts[choice])) setPhase('quiet');
  };

  if (phase !== 'open' || !consent) return <Notice tone="success" text={outcome?.isError ? '' : translate(outcome?.text ?? '')} />;
  return (
    <ModalDialog open label={translate('区域代理商信息共享')} initialFocus={heading} busy={busy !== ''} onCancel={dismiss}>
      <header className="tv-dialog-head">
        <h2 ref={heading} className="sharing-prompt-title" tabIndex={-1}>
          <Share2 className="tv-icon" aria-hidden />
          {translate('区域代理商信息共享')}
        </h2>
      </header>
      <div className="tv-dialog-body">
        <Facts items={sharingTermsOf(consent)} />
        <p>{translate(agencySharingChoiceText)}</p>
        <Link to="/me/agency-sharing" data-track={`${track}.close`} onClick={dismiss}>
          {translate('查看授权书全文')}
        </Link>
        <Notice tone="error" text={outcome?.isError ? translate(outcome.text) : ''} />
      </div>
      <footer className="tv-dialog-foot tv-unasked">
        <CommandButton
          text="不同意"
          busyText="正在提交"
          isBusy={busy === 'decline'}
          disabled={busy !== ''}
          track={`${track}.choose`}
          onPress={() => choose('decline')}
        />
        <CommandButton
          look="is-primary"
          text="同意"
          busyText="正在提交"
          isBusy={busy === 'accept'}
          disabled={busy !== ''}
          track={`${track}.choose.2`}
          onPress={() => choose('accept')}
        />
      </footer>
    </ModalDialog>
  );
}
