/*
 * Listens for the event that says a request was refused for want of a verified identity, and opens
 * a dialog about it. The outer component decides whether there is a prompt at all and gives it a
 * key made of user, visit and address. The inner one holds the listener, the open state and the
 * time of the last question, so a new key resets all three.
 */
import { useEffect, useRef, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { identityRequiredEvent } from '#web/shared/api/httpClient.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useOpenerState } from '#web/shared/navigation/returnPoint.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { identityRoute, safeIdentityReturn } from './identityReturn.ts';

/** A page that is refused several things at once asks once. */
const identityPromptThrottleMs = 3000;

/** Leads to the verification when the service refuses something for want of it, and from there back to the page. */
export function IdentityRequiredDialog() {
  const { status } = useAuth();
  const userId = useCurrentUserId();
  const { key, pathname, search, hash } = useLocation();
  // On the verification page itself, or without a sign-in, the prompt is not mounted, and so
  // nothing listens for the event.
  if (status !== 'authenticated' || pathname === identityRoute) return null;
  const route = pathname + search + hash;
  // The question belongs to one user on one visit of one page, and goes with them.
  return <IdentityPrompt key={`${userId} ${key} ${route}`} route={route} />;
}

function IdentityPrompt({ route }: { readonly route: string }) {
  const translate = useTranslate();
  const navigate = useNavigate();
  const opener = useOpenerState();
  const laterButton = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);

  useEffect(() => {
    // Lets the first refusal pass whatever the clock says. Starting from 0 would swallow a refusal
    // within the first 3 seconds, as performance.now counts from the opening of the document.
    let askedAt = Number.NEGATIVE_INFINITY;
    const ask = () => {
      const now = performance.now();
      // A refusal that is dropped here leaves askedAt as it was. After a question at 0 ms, one at
      // 2999 is dropped and one at 3000 asks again.
      if (now - askedAt < identityPromptThrottleMs) return;
      askedAt = now;
      setOpen(true);
    };
    window.addEventListener(identityRequiredEvent, ask);
    return () => window.removeEventListener(identityRequiredEvent, ask);
  }, []);

  // Leaves askedAt untouched, so closing the dialog does not shorten the wait.
  const dismiss = () => setOpen(false);
  const title = translate('当前操作需要实名认证');
  return (
    <ModalDialog
      open={isOpen}
      label={title}
      cancelOnBackdrop
      initialFocus={laterButton}
      track="features/profile/IdentityRequiredDialog.close"
      onCancel={dismiss}
    >
      <DialogHead
        title={title}
        closeLabel={translate('关闭实名提示')}
        track="features/profile/IdentityRequiredDialog.close.2"
        onClose={dismiss}
      >
        {translate('这次操作需要先完成实名核验。请填写本人的姓名和身份证号，完成后可返回本页继续。')}
      </DialogHead>
      <footer className="tv-dialog-foot">
        <CommandButton ref={laterButton} text="稍后" track="features/profile/IdentityRequiredDialog.close.3" onPress={dismiss} />
        <CommandButton
          look="is-primary"
          text="去认证"
          track="features/profile/IdentityRequiredDialog.safeIdentityReturn"
          onPress={() => navigate(identityRoute, { state: { ...opener, identityReturnTo: safeIdentityReturn(route) } })}
        />
      </footer>
    </ModalDialog>
  );
}
