import type { FormEvent } from 'react';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useKeptText } from '#web/shared/commands/useKeptText.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { UnsentWords } from '#web/shared/ui/commandNotices.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { SelectField } from '#web/shared/ui/SelectField.tsx';
import { TextArea } from '#web/shared/ui/TextArea.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';
import { evidenceTypes, isEvidenceAddress } from './disputeRecord.ts';
import { type createEvidenceRoomController, longestDescription } from './evidenceRoomController.ts';

interface EvidenceFormProps {
  readonly room: ReturnType<typeof createEvidenceRoomController>;
  readonly disputeId: string;
  /** Whether evidence is still taken. */
  readonly isOpen: boolean;
  readonly track: string;
}

function useWrittenEvidence(disputeId: string) {
  const [address = '', writeAddress] = useKeptText(`evidence-address:${disputeId}`);
  const [description = '', writeDescription] = useKeptText(`evidence-description:${disputeId}`);
  const clear = () => {
    writeAddress('');
    writeDescription('');
  };
  return { address, description, writeAddress, writeDescription, clear };
}

/** What was being written for a room that cannot be read any more. */
export function UnsentEvidence({ disputeId, track }: Pick<EvidenceFormProps, 'disputeId' | 'track'>) {
  const { address, description, clear } = useWrittenEvidence(disputeId);
  return <UnsentWords written={[address, description]} track={track} onForget={clear} />;
}

export function EvidenceForm({ room, disputeId, isOpen, track }: EvidenceFormProps) {
  const { busy, outcome } = useController(room);
  const { address, description, writeAddress, writeDescription, clear } = useWrittenEvidence(disputeId);
  const [type = evidenceTypes[0][0], setType] = useKeptText(`evidence-type:${disputeId}`);
  const isLocked = !isOpen || busy !== '';
  const isMalformed = address.trim() !== '' && !isEvidenceAddress(address);
  const said = outcome?.of === 'evidence' ? outcome : undefined;

  function submit(event: FormEvent) {
    event.preventDefault();
    void room.addEvidence({ address, description, type }, clear);
  }

  return (
    <Panel title="追加证据地址" heading="h3" text="双方仅可新增材料，不能修改或覆盖已冻结证据。" onSubmit={submit}>
      <div className="tv-pair">
        <SelectField
          title="证据类型"
          hint="分类会写入不可变证据清单，便于仲裁员逐项核对。"
          options={evidenceTypes}
          disabled={isLocked}
          value={type}
          track={`${track}.select`}
          onChange={setType}
        />
        <TextField
          title="证据文件地址"
          hint="仅支持完整 http/https 地址；系统内部 snapshot:// 标识不可手工提交。"
          error={isMalformed ? '请输入完整的 http:// 或 https:// 证据地址，且地址中不能包含空格。' : undefined}
          inputMode="url"
          maxLength={1_024}
          placeholder="https://example.com/evidence/file.pdf"
          disabled={isLocked}
          value={address}
          track={`${track}.input`}
          onChange={writeAddress}
        />
      </div>
      <TextArea
        label="证据说明（可选）"
        rows={3}
        longest={longestDescription}
        placeholder="说明材料来源、对应争议点和需要仲裁员核对的内容。"
        count={`${description.trim().length}/${longestDescription}`}
        disabled={isLocked}
        value={description}
        track={`${track}.textarea`}
        onChange={writeDescription}
      />
      {said && <Notice tone={said.isError ? 'error' : 'success'} text={said.text} />}
      <div className="tv-formfoot">
        <p className="tv-hint">每次提交绑定请求键、版本号和内容哈希；重复请求不会新增证据。</p>
        <CommandButton
          look="is-primary"
          text={isOpen ? '提交补充证据' : '当前阶段不可补证'}
          busyText="正在写入证据"
          isBusy={busy === 'evidence'}
          disabled={isLocked || !isEvidenceAddress(address) || description.trim().length > longestDescription}
          track={`${track}.button`}
        />
      </div>
    </Panel>
  );
}
