import type { SqliteAnswer, SqliteCalls, SqliteRequest } from './sqliteWorker';

type Settle = (answer: SqliteAnswer) => void;

/** Gives the worker's calls as functions of the page. */
export function askWorker(worker: Worker) {
  const waiting = new Map<number, Settle>();
  let latest = 0;
  worker.addEventListener('message', ({ data }: MessageEvent<SqliteAnswer>) => {
    waiting.get(data.id)?.(data);
    waiting.delete(data.id);
  });
  return <Call extends keyof SqliteCalls>(call: Call, ...values: Parameters<SqliteCalls[Call]>) =>
    new Promise<Awaited<ReturnType<SqliteCalls[Call]>>>((resolve, reject) => {
      const id = ++latest;
      waiting.set(id, ({ result, error }) => {
        if (error === undefined) resolve(result as Awaited<ReturnType<SqliteCalls[Call]>>);
        else reject(new Error(error));
      });
      worker.postMessage({ id, call, values } satisfies SqliteRequest);
    });
}
