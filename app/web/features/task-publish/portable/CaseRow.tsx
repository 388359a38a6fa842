import type { Row } from '#web/shared/api/answerReaders.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import { RichText } from '#web/shared/ui/RichText.tsx';
import { caseFactsOf } from './caseFacts.ts';

/** What the service keeps of a case or of one of its steps. */
export function CaseRow({ row, look }: { readonly row: Row; readonly look?: string }) {
  const { facts, proof, plan } = caseFactsOf(row);
  return (
    <>
      <Facts items={facts} {...(look && { look })} />
      {plan && <RichText text={plan} />}
      <ProofDetails items={proof} track="features/task-publish/PortableWorkflowPage.proof" />
    </>
  );
}
