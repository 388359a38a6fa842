import { useRef, useState } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { trackOf } from './ModalFrame.tsx';
import { contains, SearchList } from './SearchList.tsx';
import { type SubmitDialogProps, SubmitFrame } from './SubmitFrame.tsx';

interface InviteMembersDialogProps extends SubmitDialogProps {
  readonly candidates: readonly { readonly id: string; readonly name: string }[];
  readonly onSubmit: (userIds: readonly string[]) => void;
}

export function InviteMembersDialog({ candidates, onSubmit, ...dialog }: InviteMembersDialogProps) {
  const translate = useTranslate();
  const [search, setSearch] = useState('');
  const [picked, setPicked] = useState<readonly string[]>([]);
  const field = useRef<HTMLInputElement>(null);
  const chosen = picked.filter((id) => candidates.some((candidate) => candidate.id === id));
  const found = candidates.filter(({ name }) => contains(name, search));
  return (
    <SubmitFrame
      {...dialog}
      name="InviteMembersDialog"
      title={translate('邀请成员')}
      description={translate('只能邀请自己的好友，已在会话中的成员不会显示。')}
      submitText={`${translate('邀请')} ${chosen.length > 0 ? `(${chosen.length})` : ''}`}
      first={field}
      canSubmit={chosen.length > 0}
      onSubmit={() => onSubmit(chosen)}
    >
      <SearchList
        ref={field}
        name="InviteMembersDialog"
        label={translate('搜索好友昵称')}
        search={search}
        onSearch={setSearch}
        total={candidates.length}
        empty={translate(search.trim() ? '没有匹配的好友' : '暂无可邀请的好友')}
      >
        {found.map(({ id, name }) => {
          const isChosen = chosen.includes(id);
          return (
            <button
              key={id}
              className="tv-row"
              type="button"
              aria-pressed={isChosen}
              disabled={dialog.submitting}
              data-track={trackOf('InviteMembersDialog.setPicked')}
              onClick={() => setPicked(isChosen ? chosen.filter((other) => other !== id) : [...chosen, id])}
            >
              <span className="tv-row-main tv-cut">{name}</span>
              <span className="tv-row-end">{translate(isChosen ? '已选择' : '好友')}</span>
            </button>
          );
        })}
      </SearchList>
    </SubmitFrame>
  );
}
