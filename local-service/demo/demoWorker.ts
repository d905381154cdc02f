import type { ServiceState } from '../state/state';

const WORKER_ID = 'sess_worker_links';
const TASK = 'Check the links';

/** A manager agent's conversation, and that of the worker whose reports stand in it. */
export function addDemoWorker(
  state: ServiceState,
  place: { userId: string; machineId: string; workDir: string },
): void {
  const start = Date.now() - 4 * 24 * 3_600_000;
  const at = (minute: number) => start + minute * 60_000;
  const shared = {
    ...place,
    titleSource: 'agent_native',
    createdAt: new Date(start).toISOString(),
  } as const;
  const report = (event: string, text = '') =>
    `[${event} · ${TASK}](vantorel://session/${WORKER_ID}) ${text}`.trim();

  state.addSession({ ...shared, id: WORKER_ID, title: TASK }, [
    { role: 'user', ts: at(1), payload: 'Open every link in the notes and list the broken ones.' },
    { role: 'agent', ts: at(3), payload: 'I opened 14 links. **All of them work.**' },
  ]);
  state.addSession(
    { ...shared, id: 'sess_manager', title: 'Tidy up the notes', sessionMode: 'manager' },
    [
      { role: 'user', ts: at(0), payload: 'Are the links in my notes still good?' },
      { role: 'agent', ts: at(1), payload: report('创建 Agent') },
      { role: 'agent', ts: at(4), payload: report('Agent 完成', 'All 14 links work.') },
      { role: 'agent', ts: at(5), payload: 'Yes, there is nothing to mend.' },
    ],
  );
}
