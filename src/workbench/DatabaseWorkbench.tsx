/*
 * Turns a table of named tasks into a page with one button per task. A press runs its task and
 * waits for it, and the result or the failure ends up as one object in state, drawn as JSON below
 * the buttons. While a task is under way, a single flag marks all the buttons as busy.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { openDatabase } from '@/platform/database';
import { databaseChecks } from '@/platform/database/databaseChecks';
import { db } from '@/storage/database/db';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Text } from '@/ui/Text';
import { timeMessages, timePlainReload, timeReload } from '@/workbench/databaseTimings';

/**
 * Each check is awaited before the next begins, so that no two work on checks.db at once. A check
 * that rejects does not end the loop: its error becomes its verdict, as in { a: 'holds', b:
 * 'Error: no such table' }.
 */
async function runPortChecks(): Promise<Record<string, string>> {
  const verdicts: Record<string, string> = {};
  for (const { name, run } of databaseChecks) {
    verdicts[name] = await run(() => openDatabase('checks.db')).then(() => 'holds', String);
  }
  return verdicts;
}

/** Adds 1 to a number in the app's own database, and returns the number. The database stays open. */
async function countUp(): Promise<number> {
  const count = (await db.getSessionBackfillCursor()) + 1;
  await db.setSessionBackfillCursor(count);
  return count;
}

/**
 * The keys are also the labels and test IDs of the buttons, so renaming one changes what a UI test
 * has to look for.
 */
const tasks = {
  'port-checks': runPortChecks,
  'count-up': countUp,
  'time-messages': timeMessages,
  'time-reload': timeReload,
  'time-plain-reload': timePlainReload,
};

export type DatabaseTasks = typeof tasks;

/** Runs checks and measurements on this device's SQLite, and shows the results as JSON. */
export function DatabaseWorkbench() {
  const [running, setRunning] = useState(false);
  const [outcome, setOutcome] = useState<object | null>(null);

  async function start(task: () => Promise<unknown>) {
    setOutcome(null);
    setRunning(true);
    // Both ways of settling give an object, so a rejected task still reaches the line that ends
    // the busy state. A task that resolves to undefined shows as {}, because JSON leaves such
    // properties out.
    setOutcome(
      await task().then(
        (result) => ({ result }),
        (error) => ({ error: String(error) }),
      ),
    );
    setRunning(false);
  }

  return (
    <ScrollView contentContainerStyle={styles.content}>
      {Object.entries(tasks).map(([name, task]) => (
        <AccessibleButton key={name} testID={name} busy={running} onPress={() => start(task)}>
          <Text tone={running ? 'muted' : 'brand'}>{name}</Text>
        </AccessibleButton>
      ))}
      {outcome && (
        <Text testID="outcome" step="metadata">
          {JSON.stringify(outcome, null, 2)}
        </Text>
      )}
    </ScrollView>
  );
}

const styles = StyleSheet.create({ content: { padding: 16, gap: 16 } });
