import type { ApprovedEditBase } from '#web/features/task-lifecycle/approvedTask.ts';
import { TaskClosureHeading } from '#web/features/task-lifecycle/closureWidgets.tsx';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Disclosure } from '#web/shared/ui/Disclosure.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';

/** What was approved and agreed, to compare with. */
export function ApprovedTaskBase({ base: { form, contract } }: { readonly base: ApprovedEditBase }) {
  const translate = useTranslate();
  const facts = [
    { label: '原任务预算', value: moneyText(contract.budgetAmount, translate('待确认')) },
    { label: '正式节点', value: `${form.nodes.length} ${translate('个')}` },
  ];
  return (
    <section aria-label={translate('原账号版本与履约快照')}>
      <TaskClosureHeading title="编辑基准内容（只读）" />
      <strong>{form.title}</strong>
      <p>{form.description}</p>
      <p>{`${translate('原验收文字：')}${form.acceptanceStandard || translate('未填写')}`}</p>
      <Facts items={facts} look="is-rows" />
      <Disclosure title="原履约快照（只读）">
        <p className="tv-hint">{translate('时限文字修改不会替换合同交付天数。空快照表示尚未形成该记录。')}</p>
        {contract.nodes.map((node) => (
          <AgreedNode key={node.nodeId} {...node} />
        ))}
      </Disclosure>
    </section>
  );
}

function AgreedNode(node: ApprovedEditBase['contract']['nodes'][number]) {
  const translate = useTranslate();
  const amount = moneyText(node.allocatedAmountExact, translate('未设置'));
  const days = node.deliveryDays || translate('未约定');
  const revisions = node.revisionLimit || translate('未约定');
  return (
    <div>
      <strong>{`${translate('节点')} ${node.seq} · ${translate(node.nodeType || '类型待确认')}`}</strong>
      <p>{`${translate('原金额')} ${amount} · ${translate('交付')} ${days} ${translate('天')} · ${translate('返工上限')} ${revisions}`}</p>
      <p>{`${translate('验收快照：')}${node.acceptanceSnapshotJson || translate('未生成')}`}</p>
      <p>{`${translate('证据要求：')}${node.evidenceRequiredJson || translate('未生成')}`}</p>
    </div>
  );
}
