import { timeText } from '#local-service/core/clock.ts';
import type { Call, Core, Endpoints } from '#local-service/core/family.ts';
import { refuse } from '#local-service/core/refusal.ts';
import { isGoingOn, privateRuns } from '#local-service/families/privateRuns.ts';
import { type Task, workOf } from './records.ts';
import { tasks } from './tasks.ts';

const noteLength = 2_000;

/** The end of a private project: nothing is paid, and nothing in it changes any more. */
export function projects({ family }: Core) {
  const { course, publishedIn } = family(tasks);
  const { nodeRunsOf } = family(privateRuns);

  function projectIn(call: Call): Task {
    const task = publishedIn(call);
    return task.mode === 'private_project' ? task : refuse(400, '只有内部项目可以完成归档');
  }

  function conditionsOf(task: Task) {
    const { completion } = task;
    const pieces = workOf(task);
    const open = pieces.flatMap(({ progress }, index) => (progress === 'completed' ? [] : `node:${index + 1}:not_accepted`));
    const isRunning = pieces.some(({ id, owner }) => owner && nodeRunsOf(owner.userId, id).some(isGoingOn));
    const blockers = [...(task.stage === 'published' ? [] : ['project_state']), ...(isRunning ? ['active_execution'] : []), ...open];
    return {
      canComplete: !completion && blockers.length === 0,
      completionNoteRequired: pieces.every(({ deliveries }) => deliveries.length === 0),
      blockers: completion ? [] : blockers,
      archived: completion !== undefined,
      archivedAt: completion && timeText(completion.at),
      snapshot: completion && { completionNote: completion.note },
    };
  }

  const endpoints: Endpoints = {
    'GET task/:taskId/completion-conditions': (call) => conditionsOf(projectIn(call)),
    'GET task/:taskId/internal-archive': (call) => {
      const task = projectIn(call);
      return task.completion ? conditionsOf(task) : refuse(404, '项目尚未归档');
    },
    'POST task/:taskId/complete-and-archive': (call) => {
      const task = projectIn(call);
      const { canComplete, completionNoteRequired } = conditionsOf(task);
      const note = call.body.text('completionNote', '').trim();
      if (!canComplete) refuse(409, task.completion ? '项目已经归档' : '完成条件已变化，请刷新项目状态');
      if (note.length > noteLength || (completionNoteRequired && !note)) refuse(400, `请填写完成说明，最多 ${noteLength} 字`);
      course.complete(task, note);
      return conditionsOf(task);
    },
  };
  return { endpoints };
}
