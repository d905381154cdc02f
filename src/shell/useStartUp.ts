import { useNavigationContainerRef } from 'expo-router';
import { useEffect, useState } from 'react';
import { claimDatabaseFiles } from '@/platform/database';
import { DatabaseOpenElsewhereError } from '@/platform/database/types';
import { windowClosed } from '@/platform/pickers/openPicker';
import { surface } from '@/platform/surface';
import { startOnLastTab } from '@/shell/startOnLastTab';
import { runStartUp } from '@/shell/startUp';

export type StartUpPhase = 'loading' | 'open-elsewhere' | 'ready';

interface Surroundings {
  /** True when pages are rendered on a server, without a window. */
  server: boolean;
  web: boolean;
  desktop: boolean;
  /** The page of a single room in a browser. */
  singleRoomWeb: boolean;
}

/** Whether screens may be shown before the start-up work has ended. On the phone, they never may. */
function isInitialAppReady({ server, web, desktop, singleRoomWeb }: Surroundings): boolean {
  return server || singleRoomWeb || (web && !desktop);
}

const readyAtOnce = isInitialAppReady({
  server: false,
  web: surface !== 'phone',
  desktop: surface === 'desktop',
  singleRoomWeb: false,
});

/**
 * Whether another browser tab has the database files. Waits some seconds for that tab to close before it
 * returns true. Other failures are ignored here, because they are reported when the files are used.
 */
const isOpenElsewhere = (): Promise<boolean> =>
  claimDatabaseFiles().then(
    () => false,
    (error) => error instanceof DatabaseOpenElsewhereError,
  );

/** Runs the start-up work once, and returns its phase. */
export function useStartUp(): StartUpPhase {
  const navigation = useNavigationContainerRef();
  const [phase, setPhase] = useState<StartUpPhase>(readyAtOnce ? 'ready' : 'loading');

  useEffect(() => {
    let mounted = true;
    async function start() {
      // A second browser tab reads nothing until the first one is closed. Otherwise it would later write
      // its old drafts over those of the first tab.
      while (!readyAtOnce && mounted && (await isOpenElsewhere())) setPhase('open-elsewhere');
      await runStartUp();
      if (!mounted) return;
      if (surface === 'phone') startOnLastTab(navigation);
      setPhase('ready');
    }
    void start();
    return () => {
      mounted = false;
      windowClosed();
    };
  }, [navigation]);

  return phase;
}
