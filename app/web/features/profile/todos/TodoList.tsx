import { ListChecks } from 'lucide-react';
import { useRef, useState } from 'react';
import { Link } from 'react-router';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useRecordController } from '#web/shared/commands/recordController.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { toldByNotices, useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { CatalogTabs } from '#web/shared/ui/CatalogTabs.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { StepPager } from '#web/shared/ui/StepPager.tsx';
import { WholeDates } from '#web/shared/ui/WholeDates.tsx';
import type { TodoAction, TodoItem, TodoScope } from './todoApi.ts';
import { createTodoController, todosPerPage } from './todoController.ts';

const track = 'pages/ProfileSubpages';
const scopes: Readonly<Record<TodoScope, string>> = { pending: '待处理', handled: '已处理' };

/** What the user has to do out of what was said to them. */
export function TodoList() {
  const translate = useTranslate();
  const controller = useRecordController(createTodoController);
  const { data: read, isReading, readError, busy, outcome } = useController(controller);
  const [scope, setScope] = useState<TodoScope>('pending');
  const [withdrawn, setWithdrawn] = useState<BusinessId>();
  const isActing = busy !== '';
  useAutoRefresh(controller.refresh, () => !isActing, toldByNotices);
  const data = read?.scope === scope ? read : undefined;

  const openScope = (label: string) => {
    const chosen = label === scopes.handled ? 'handled' : 'pending';
    setScope(chosen);
    void controller.open({ scope: chosen, pageNo: 1 });
  };
  const act = (id: BusinessId, action: TodoAction) => (action === 'cancel' ? setWithdrawn(id) : void controller.act(id, action));
  const refresh = () => controller.open({ scope, pageNo: data?.pageNo ?? 1 });
  return (
    <>
      <div className="tv-pagehead">
        <CatalogTabs
          items={Object.values(scopes)}
          value={scopes[scope]}
          onChange={(label) => !isActing && openScope(label)}
          label="待办分组"
          track={`${track}.scope`}
        />
      </div>
      <PageSubject text="聊天转来的事项，完成或撤销后不再计入待办。">
        <RefreshButton isReading={isReading} track={`${track}.refresh`} onPress={refresh} />
      </PageSubject>
      <Notice tone="error" text={translate(outcome?.isError ? outcome.text : readError)}>
        <CommandButton look="is-small" text="重试" disabled={isActing} track={`${track}.retry`} onPress={refresh} />
      </Notice>
      <Notice tone="success" text={translate(outcome?.isError === false ? outcome.text : '')} />
      {!data && isReading && <LoadingSkeleton variant="rows" text="正在读取待办…" />}
      {data?.list.length === 0 && (
        <div className="tv-empty">
          <ListChecks className="tv-icon" aria-hidden />
          <p>{translate(`暂无${scopes[scope]}事项`)}</p>
        </div>
      )}
      {data && data.list.length > 0 && (
        <section className="tv-panels" aria-label={translate('我的待办')} aria-busy={isReading}>
          <div className="tv-panel">
            <ul className="tv-rows">
              {data.list.map((item) => (
                <TodoRow key={item.id} item={item} isLocked={isActing} onAct={(action) => act(item.id, action)} />
              ))}
            </ul>
          </div>
        </section>
      )}
      {data && (
        <StepPager
          track={`${track}.page`}
          pageNo={data.pageNo}
          pageCount={Math.ceil(data.total / todosPerPage)}
          busy={isActing}
          text={`第${data.pageNo}页 / 共${data.total}条`}
          onOpen={(next) => void controller.open({ scope, pageNo: next })}
        />
      )}
      {withdrawn && (
        <WithdrawDialog
          onCancel={() => setWithdrawn(undefined)}
          onConfirm={() => {
            setWithdrawn(undefined);
            void controller.act(withdrawn, 'cancel');
          }}
        />
      )}
    </>
  );
}

interface TodoRowProps {
  readonly item: TodoItem;
  readonly isLocked: boolean;
  readonly onAct: (action: TodoAction) => void;
}

const pendingActions = [
  { action: 'cancel', text: '撤销', look: 'is-quiet' },
  { action: 'done', text: '完成', look: '' },
] as const;
const handledActions = [{ action: 'reopen', text: '恢复待办', look: '' }] as const;

function TodoRow({ item, isLocked, onAct }: TodoRowProps) {
  const translate = useTranslate();
  return (
    <li className="tv-row is-wrapping">
      <div className="tv-row-main">
        <h3>{item.title}</h3>
        {item.summary && <p>{item.summary}</p>}
        <small>
          <WholeDates text={item.metaText} />
        </small>
      </div>
      <div className="tv-row-end">
        {!item.isPending && <span className="tv-tag">{translate(item.statusText)}</span>}
        {item.chatLink && (
          <Link
            className="tv-button is-link is-small"
            to={item.chatLink}
            aria-label={`${translate('来源会话')}：${item.title}`}
            data-track={`${track}.chat`}
          >
            {translate('来源会话')}
          </Link>
        )}
        {(item.isPending ? pendingActions : handledActions).map(({ action, text, look }) => (
          <CommandButton
            key={action}
            look={`is-small ${look}`}
            text={text}
            subject={item.title}
            disabled={isLocked}
            track={`${track}.${action}`}
            onPress={() => onAct(action)}
          />
        ))}
      </div>
    </li>
  );
}

interface WithdrawDialogProps {
  readonly onCancel: () => void;
  readonly onConfirm: () => void;
}

function WithdrawDialog({ onCancel, onConfirm }: WithdrawDialogProps) {
  const translate = useTranslate();
  const wayOut = useRef<HTMLButtonElement>(null);
  const title = translate('撤销待办');
  return (
    <ModalDialog open label={title} initialFocus={wayOut} onCancel={onCancel}>
      <DialogHead title={title} closeLabel={translate('关闭弹窗')} track={`${track}.closeWithdraw`} onClose={onCancel} />
      <div className="tv-dialog-body">
        <p>{translate('撤销后可在已处理分组恢复。')}</p>
      </div>
      <footer className="tv-dialog-foot">
        <CommandButton ref={wayOut} text="取消" track={`${track}.keep`} onPress={onCancel} />
        <CommandButton look="is-primary" text="确认撤销" track={`${track}.withdraw`} onPress={onConfirm} />
      </footer>
    </ModalDialog>
  );
}
