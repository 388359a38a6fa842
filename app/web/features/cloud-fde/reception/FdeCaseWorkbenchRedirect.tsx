import { useState } from 'react';
import { Navigate } from 'react-router';
import { openFdeCaseWorkbench } from '#web/features/cloud-fde/fdeApi.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { conversationPath } from '#web/shared/navigation/conversationPath.ts';
import { newRequestId } from '#web/shared/session/sessionStore.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { NotThere } from '#web/shared/ui/NotThere.tsx';

const track = 'features/cloud-fde/FdeCaseWorkbenchRedirect';

/** A case is worked on in its conversation, so its address leads there. Made anew for each case. */
export function FdeCaseWorkbenchRedirect({ caseId }: { readonly caseId: BusinessId }) {
  const [requestId] = useState(newRequestId);
  const { data, error, refresh } = useLatestRead(() => openFdeCaseWorkbench(caseId, requestId), [caseId, requestId], {
    fallback: '会话暂未打开，请重试',
  });
  if (data) return <Navigate replace to={conversationPath(data)} />;
  if (!error) {
    return (
      <p className="tv-empty" role="status">
        <span className="tv-spinner" aria-hidden />
        正在打开工作台会话…
      </p>
    );
  }
  return (
    <NotThere title="会话暂未打开" detail={error} list="/cloud-fde" label="查看云 FDE" track={`${track}.Link`}>
      <CommandButton text="重新打开会话" track={`${track}.retry`} onPress={refresh} />
    </NotThere>
  );
}
