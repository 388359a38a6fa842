import type { ApprovedEditForm, ApprovedNodeTexts } from '#web/features/task-lifecycle/approvedTask.ts';
import { TaskClosureHeading } from '#web/features/task-lifecycle/closureWidgets.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Disclosure } from '#web/shared/ui/Disclosure.tsx';
import { ApprovedText } from './ApprovedText.tsx';

const track = 'features/task-lifecycle/ApprovedTaskEditDialog';

interface ApprovedTaskFieldsProps {
  readonly form: ApprovedEditForm;
  readonly disabled: boolean;
  readonly onChange: (form: ApprovedEditForm) => void;
}

/** The texts of an approved task that its publisher may change. */
export function ApprovedTaskFields({ form, disabled, onChange }: ApprovedTaskFieldsProps) {
  const translate = useTranslate();
  const { nodes } = form;
  const editNode = (edited: ApprovedNodeTexts, changes: Partial<ApprovedNodeTexts>) =>
    onChange({ ...form, nodes: nodes.map((node) => (node === edited ? { ...node, ...changes } : node)) });
  const field = (name: 'title' | 'description' | 'acceptanceStandard') => ({
    text: name,
    value: form[name],
    disabled,
    onChange: (text: string) => onChange({ ...form, [name]: text }),
  });
  return (
    <section aria-label={translate('本次任务文字修改')}>
      <TaskClosureHeading title="本次修改内容" />
      <ApprovedText {...field('title')} label="任务名称" name="修改任务名称" track={`${track}.input`} />
      <ApprovedText {...field('description')} label="任务说明" name="修改任务说明" rows={5} track={`${track}.textarea`} />
      <ApprovedText {...field('acceptanceStandard')} label="验收文字" name="修改验收标准" rows={5} track={`${track}.textarea.2`} />
      {nodes.length > 0 && (
        <Disclosure title={`${translate('节点文字修改')} · ${nodes.length} ${translate('个')}`}>
          {nodes.map((node, at) => (
            <section key={node.nodeId} className="tv-stack">
              <h4>{`${translate('节点')} ${at + 1}`}</h4>
              {nodeFields.map(({ name, label, rows }) => (
                <ApprovedText
                  key={name}
                  text={name}
                  label={label}
                  name={`${translate('修改节点')} ${at + 1}${translate(label)}`}
                  value={node[name]}
                  rows={rows}
                  disabled={disabled}
                  track={`${track}.textarea.3`}
                  onChange={(text) => editNode(node, { [name]: text })}
                />
              ))}
            </section>
          ))}
        </Disclosure>
      )}
    </section>
  );
}

const nodeFields: readonly { readonly name: Exclude<keyof ApprovedNodeTexts, 'nodeId'>; readonly label: string; readonly rows?: number }[] =
  [
    { name: 'nodeTitle', label: '名称' },
    { name: 'expectedOutput', label: '交付物', rows: 3 },
    { name: 'timeRequirement', label: '时限说明' },
  ];
