import type { Client } from '@/sync/testing/buildClient';
import type { World } from '@/sync/testing/startWorld';

type Told = Record<string, unknown>;

/** Finds all runs of agents that an answer or a frame contains. */
function* toldRuns(value: unknown): Generator<[sessionId: string, runId: string | null]> {
  if (typeof value !== 'object' || value === null) return;
  const { activity, busy, sessionId, id, runId } = value as Told;
  // A machine says this of a session's queue.
  if (busy === false) yield [String(sessionId), null];
  else if (activity !== undefined) {
    yield [String(sessionId ?? id), (activity as Told | null)?.runId as string | null];
  } else if (sessionId && runId) yield [String(sessionId), String(runId)];
  for (const part of Object.values(value)) yield* toldRuns(part);
}

/**
 * Records in which order the phone is told of the agents' runs. Finds out whether the phone's lists ever
 * return to an older run.
 */
export function watchRuns({ phone }: World) {
  const told = new Map<string, (string | null)[]>();
  /** For each session, the position in `told` of the run that the lists show. */
  const shown = new Map<string, number>();
  const steppedBack: string[] = [];
  let app: Client | undefined;

  const tell = (id: string, run: string | null) => told.set(id, [...(told.get(id) ?? []), run]);

  phone.rewrite = ({ name }, text) => {
    follow();
    try {
      const runs = [...toldRuns(JSON.parse(text))].map(([id, run]) => [id, run ?? null] as const);
      for (const [id, run] of runs) tell(id, run);
      // This list contains all runs, so a session that is missing in it has none.
      if (name === 'GET /sessions/activities') {
        const running = new Set(runs.map(([id]) => id));
        for (const id of told.keys()) if (!running.has(id)) tell(id, null);
      }
    } catch {}
    return text;
  };

  /**
   * Starts again after each launch, because the lists then show the stored runs, which may be older. After a
   * sign-out, the lists are empty and know no run.
   */
  function follow(): void {
    if (app === phone.app) return;
    app = phone.app;
    forget();
    check();
    app.useSessionsStore.subscribe(check);
  }

  function forget(): void {
    told.clear();
    shown.clear();
  }

  function check(): void {
    if (!phone.isSignedIn) forget();
    for (const { id, activity } of phone.listed) {
      const run = activity?.runId ?? null;
      const runs = told.get(id) ?? [];
      const before = shown.get(id);
      if (before === undefined) {
        // This run may have been stored before the launch, so it counts as older than all others.
        told.set(id, [run, ...runs]);
        shown.set(id, 0);
        continue;
      }
      const now = runs.indexOf(run, before);
      if (now >= 0) shown.set(id, now);
      else steppedBack.push(`${id}: ${runs.slice(before)} to ${run}`);
    }
  }

  return { steppedBack };
}
