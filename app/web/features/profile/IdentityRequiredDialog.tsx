import { useEffect } from 'react';
import { identityRequiredEvent } from '#web/shared/api/httpClient.ts';
import { businessDialog } from '#web/shared/ui/dialogs/businessDialog.ts';

/** Says why an operation was refused to somebody who has not proved who they are, and what they can do while there is no page for it. */
export function IdentityRequiredDialog() {
  useEffect(() => {
    let isTold = false;
    async function tell() {
      // A double click or a page that reads several things is refused more than once.
      if (isTold) return;
      isTold = true;
      await businessDialog.alert(
        '当前操作需要实名认证。这个版本还不能办理实名认证，开放后可在个人中心完成，再回来继续。现在你仍可以浏览任务，或先与对方沟通。',
      );
      isTold = false;
    }
    window.addEventListener(identityRequiredEvent, tell);
    return () => window.removeEventListener(identityRequiredEvent, tell);
  }, []);
  return null;
}
