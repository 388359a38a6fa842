import { afterEach, expect, test, vi } from 'vitest';
import { type LeaderElection, startLeaderElection } from './leader.ts';

const running: LeaderElection[] = [];
afterEach(() => {
  for (const election of running.splice(0)) election.stop();
});

test.each([
  ['stops', (leader: LeaderElection) => leader.stop()],
  // The page still hears the others for a moment.
  ['is about to be unloaded', () => window.dispatchEvent(new Event('pagehide'))],
])('windows that start together have one leader, and another one when it %s', async (_name, leave) => {
  const diary: string[] = [];
  const windows = ['a', 'b', 'c', 'd', 'e'].map((name) => {
    const heard: unknown[] = [];
    const election = startLeaderElection({
      onBecomeLeader: () => diary.push(`${name} leads`),
      onResignLeader: () => diary.push(`${name} resigns`),
      onRelayedFrame: (frame) => heard.push(frame),
      onRelayedStatus: (connected) => heard.push(connected),
      getStatus: () => true,
    });
    running.push(election);
    return { name, election, heard };
  });
  const leaderAfterElection = () =>
    vi.waitFor(() => {
      const [leader, ...others] = windows.filter(({ election }) => election.isLeader());
      if (!leader || others.length > 0) throw new Error('no single leader');
      return leader;
    });

  const first = await leaderAfterElection();
  const followers = windows.filter((window) => window !== first);
  followers[0]!.election.broadcastFrame('of a follower');
  first.election.broadcastFrame('of the leader');
  await vi.waitFor(() => expect(followers.map(({ heard }) => heard)).toEqual(followers.map(() => [true, 'of the leader'])));

  leave(first.election);
  const second = await leaderAfterElection();
  await vi.waitFor(() => expect(followers.filter(({ heard }) => heard.length === 3)).toHaveLength(3));
  expect(diary).toEqual([`${first.name} leads`, `${first.name} resigns`, `${second.name} leads`]);
});

test('a younger window that leads too is told of the elder at once', async () => {
  const election = startLeaderElection({
    onBecomeLeader: () => undefined,
    onResignLeader: () => undefined,
    onRelayedFrame: () => undefined,
    onRelayedStatus: () => undefined,
    getStatus: () => true,
  });
  running.push(election);
  await vi.waitFor(() => expect(election.isLeader()).toBe(true));

  const younger = new BroadcastChannel('vizid-im-leader');
  const heard: unknown[] = [];
  younger.onmessage = ({ data }) => heard.push(data.kind);
  younger.postMessage({ kind: 'heartbeat', tabId: 'z', startedAt: Date.now(), connected: true });
  await vi.waitFor(() => expect(heard).toContain('incumbent'));
  younger.close();
  expect(election.isLeader()).toBe(true);
});
