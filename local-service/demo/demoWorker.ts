/*
 * Seeds two linked sessions with the same user, machine and folder, set four days before the call.
 * Their messages share one clock, so the manager's reports fit around the worker's own
 * conversation.
 */
import type { ServiceState } from '../state/state';
import type { Say } from './say';

/**
 * Used as the worker's session id and in the link of each report, so that the links lead to the
 * session added below.
 */
const WORKER_ID = 'sess_worker_links';

/**
 * Adds the session of a manager, and the session of its worker. The manager's conversation contains the
 * worker's reports.
 */
export function addDemoWorker(
  state: ServiceState,
  place: { userId: string; machineId: string; workDir: string },
  say: Say,
): void {
  const task = say('检查链接', 'Check the links');
  const start = Date.now() - 4 * 24 * 3_600_000;
  // Minutes after the common start. The manager asks at 0, the worker runs from 1 to 3, and the
  // manager reports at 4.
  const at = (minute: number) => start + minute * 60_000;
  const shared = {
    ...place,
    titleSource: 'agent_native',
    createdAt: new Date(start).toISOString(),
  } as const;
  // Without a text, `trim` removes the blank that would remain after the link.
  const report = (event: string, text = '') =>
    `[${event} · ${task}](vantorel://session/${WORKER_ID}) ${text}`.trim();

  state.addSession({ ...shared, id: WORKER_ID, title: task }, [
    {
      role: 'user',
      ts: at(1),
      payload: say(
        '打开笔记里的每个链接，列出失效的。',
        'Open every link in the notes and list the broken ones.',
      ),
    },
    {
      role: 'agent',
      ts: at(3),
      payload: say('打开了 14 个链接，**全部有效**。', 'I opened 14 links. **All of them work.**'),
    },
  ]);
  state.addSession(
    {
      ...shared,
      id: 'sess_manager',
      title: say('整理笔记', 'Tidy up the notes'),
      sessionMode: 'manager',
    },
    [
      {
        role: 'user',
        ts: at(0),
        payload: say('我笔记里的链接还能用吗？', 'Are the links in my notes still good?'),
      },
      { role: 'agent', ts: at(1), payload: report('创建 Agent') },
      {
        role: 'agent',
        ts: at(4),
        payload: report('Agent 完成', say('14 个链接全部有效。', 'All 14 links work.')),
      },
      {
        role: 'agent',
        ts: at(5),
        payload: say('都能用，不需要修改。', 'Yes, there is nothing to mend.'),
      },
    ],
  );
}
