import type { Database } from '@/platform/database/types';

/** What each pass of the sync asks about all sessions, answered without reading their records. */
export function createSessionLookups(opener: () => Promise<Database>) {
  const ids = async (condition: string, ...parameters: string[]): Promise<string[]> => {
    const rows = await (await opener()).all<{ id: string }>(
      `SELECT id FROM sessions WHERE deletedAt IS NULL AND ${condition}`,
      parameters,
    );
    return rows.map(({ id }) => id);
  };

  return {
    getWorkingSessionIds: () => ids('activity IS NOT NULL'),

    getSessionIdsWithUnsentRead: () => ids(`userState ->> 'readSyncPending'`),

    getSessionIdsOfOtherMachines: (machineIds: readonly string[]) =>
      ids('machineId NOT IN (SELECT value FROM json_each(?))', JSON.stringify(machineIds)),

    /** ISO time of the record that has gone unchanged longest; null without any. */
    async getOldestSessionUpdate(): Promise<string | null> {
      const row = await (await opener()).get<{ oldest: string | null }>(
        'SELECT min(updatedAt) AS oldest FROM sessions',
      );
      return row?.oldest ?? null;
    },
  };
}
