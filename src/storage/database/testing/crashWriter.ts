import { writeSync } from 'node:fs';
import type { Machine } from '@/model/machine/machine';
import type { PersonalBodyDelta } from '@/storage/bodies/bodyRevision';
import { personalSessionBodyStore } from '@/storage/bodies/personalSessionBodyStore';
import { db } from '@/storage/database/db';

/**
 * The program in this file writes to the database until `crash.test.ts` kills it. It reports what it does in
 * lines of JSON, one after each write.
 */
export interface CrashWriterReport {
  /** The database as it was at the start. A machine's name is the revision at which it was written. */
  found?: { revision: number; messages: number; machines: string[] };
  /** The revision of the latest completed write of each kind. */
  messages?: number;
  machines?: number;
}

const BATCH_SIZE = Number(process.argv[2]);

const print = (report: CrashWriterReport) => writeSync(1, `${JSON.stringify(report)}\n`);

function nextBatch(fromRevision: number): PersonalBodyDelta {
  const identity = { protocolVersion: 2, dataEpoch: 2, daemonInstallationId: 'd' };
  const scope = { ...identity, sessionId: 's', subscriptionId: 'x' };
  const mutations = Array.from({ length: BATCH_SIZE }, (_, index) => {
    const revision = fromRevision + index + 1;
    const payload = 'word '.repeat(revision % 200);
    const message = { id: `m${revision}`, sessionId: 's', role: 'agent', ts: 1, payload } as const;
    return { ...scope, revision, mutation: 'message', message, sequence: revision };
  });
  return { ...scope, fromRevision, toRevision: fromRevision + BATCH_SIZE, mutations };
}

async function writeForever(): Promise<never> {
  // Tells the test that the program runs, before the database is opened.
  print({});
  const state = await personalSessionBodyStore.getState('u', 's');
  let revision = state?.cachedBodyRevision ?? 0;
  const messages = (await personalSessionBodyStore.getMessages('u', 's')).length;
  const machines = (await db.getMachines()).map(({ name }) => name);
  print({ found: { revision, messages, machines } });
  for (;;) {
    ({ cachedBodyRevision: revision } = await personalSessionBodyStore.applyDelta(
      'u',
      nextBatch(revision),
    ));
    print({ messages: revision });
    const machine = { name: String(revision), os: '', lastSeen: '1' } as Machine;
    await db.putMachines(
      Array.from({ length: BATCH_SIZE }, (_, id) => ({ ...machine, id: `${id}` })),
    );
    print({ machines: revision });
  }
}

void writeForever();
