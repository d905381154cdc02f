import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { useSync } from '@/sync/useSync';
import { Text } from '@/ui/Text';

export interface SyncTimings {
  /** How many sessions the list has. */
  listed: number;
  /** Milliseconds from the start of the sync until the list had `listed` sessions. */
  listedAfter: number;
  /** How many milliseconds each loading of the service's lists took. */
  passes: number[];
}

function useSyncTimings(): SyncTimings {
  const [timings, setTimings] = useState<SyncTimings>({ listed: 0, listedAfter: 0, passes: [] });
  useEffect(() => {
    const start = performance.now();
    let passStart = start;
    return useSessionsStore.subscribe(({ sessions, serverSyncing }, before) => {
      const now = performance.now();
      if (sessions.length !== before.sessions.length) {
        setTimings((held) => ({ ...held, listed: sessions.length, listedAfter: now - start }));
      }
      if (serverSyncing === before.serverSyncing) return;
      const took = now - passStart;
      passStart = now;
      if (!serverSyncing) setTimings((held) => ({ ...held, passes: [...held.passes, took] }));
    });
  }, []);
  return timings;
}

/** Runs the sync of the signed-in person, and shows its times. */
export function SyncWorkbench() {
  const timings = useSyncTimings();
  useSync();
  return (
    <ScrollView contentContainerStyle={styles.content}>
      <Text testID="timings" step="metadata">
        {JSON.stringify(timings, null, 2)}
      </Text>
    </ScrollView>
  );
}

const styles = StyleSheet.create({ content: { padding: 16 } });
