import { useEffect, useState } from 'react';
import { claimDatabaseFiles } from '@/platform/database';
import { DatabaseOpenElsewhereError } from '@/platform/database/types';
import { surface } from '@/platform/surface';
import { isInitialAppReady } from '@/shell/initialReadiness';
import { runStartUp } from '@/shell/startUp';

export type StartUpPhase = 'loading' | 'open-elsewhere' | 'ready';

const readyAtOnce = isInitialAppReady({
  server: false,
  web: surface !== 'phone',
  desktop: surface === 'desktop',
  singleRoomWeb: false,
});

/** Waits a while before it says yes. Any other trouble with the files shows when they are used. */
const isOpenElsewhere = (): Promise<boolean> =>
  claimDatabaseFiles().then(
    () => false,
    (error) => error instanceof DatabaseOpenElsewhereError,
  );

/** Runs the start-up work once, and tells how far it is. */
export function useStartUp(): StartUpPhase {
  const [phase, setPhase] = useState<StartUpPhase>(readyAtOnce ? 'ready' : 'loading');

  useEffect(() => {
    let mounted = true;
    async function start() {
      // A second tab of a browser reads nothing until the first is closed: it would later write
      // its stale drafts and unsent messages over those of the first.
      while (!readyAtOnce && mounted && (await isOpenElsewhere())) setPhase('open-elsewhere');
      await runStartUp();
      if (mounted) setPhase('ready');
    }
    void start();
    return () => {
      mounted = false;
    };
  }, []);

  return phase;
}
