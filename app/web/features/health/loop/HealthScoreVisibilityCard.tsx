import { useEffect, useState } from 'react';
import { HealthErrorLine } from '#web/features/health/HealthUi.tsx';
import { healthApi } from '#web/features/health/healthApi.ts';
import { useHealthRead } from '#web/features/health/useHealthRead.ts';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { confirmWrite } from '#web/shared/commands/confirmWrite.ts';
import { useWrites } from '#web/shared/commands/runOperation.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Panel } from '#web/shared/ui/Panel.tsx';
import './healthScoreVisibilityCard.css';

const unreadText = '展示设置读取失败，刷新页面后再试。';
const unsavedText = '保存失败，请稍后重试。';

/** Decides whether everybody sees the user's health score. Only what the service was seen to hold is said of that. */
export function HealthScoreVisibilityCard() {
  const translate = useTranslate();
  const { data, error: readError, refresh, readAgain } = useHealthRead(healthApi.scoreVisibility, unreadText);
  const [wanted, setWanted] = useState<boolean>();
  const { busy: isSaving, error: saveError, write } = useWrites();
  const isPublic = readError || isSaving ? undefined : data;
  const position = isSaving ? wanted : isPublic;
  // It may have been changed in another window.
  useEffect(() => pollWhileVisible({ tick: refresh, onFocus: true }), [refresh]);

  function save(next: boolean) {
    setWanted(next);
    return write(async () => {
      await confirmWrite({
        send: () => healthApi.saveScoreVisibility(next),
        readBack: readAgain,
        confirms: (seen) => seen === next,
        mismatchText: unsavedText,
      });
      return visibilityText(next);
    }, unsavedText);
  }

  return (
    <Panel title="对外展示">
      <p className="tv-hint">{translate('健康综合分公不公开由你决定，与访问者是否登录无关。')}</p>
      <label className="tv-check">
        <input
          ref={(box) => {
            if (box) box.indeterminate = position === undefined;
          }}
          className="tv-switch health-score-switch"
          type="checkbox"
          role={position === undefined ? undefined : 'switch'}
          checked={position ?? false}
          disabled={isPublic === undefined}
          data-track="features/health/HealthScoreVisibilityCard.input"
          onChange={({ target }) => save(target.checked)}
        />
        <span>
          {translate('在能力卡上展示健康综合分')}
          <small>{translate(visibilityText(isPublic))}</small>
        </span>
      </label>
      <HealthErrorLine message={readError ? unreadText : isPublic === wanted ? '' : saveError} onRetry={readError ? refresh : undefined} />
      <p className="tv-hint">
        {translate(isSaving ? '正在保存…' : '对外只展示综合分和它的记录日期，不含睡眠、压力等分项；随时可以关闭。')}
      </p>
    </Panel>
  );
}

function visibilityText(isPublic: boolean | undefined): string {
  if (isPublic === undefined) return '读取成功后，这里会说明谁能看到你的健康综合分。';
  return isPublic
    ? '已开启：所有人都能在你的能力卡上看到健康综合分，包括未登录的访问者。'
    : '已关闭：任何人都看不到你的健康综合分，包括已登录的用户。';
}
