import { usePreventRemove } from 'expo-router/react-navigation';
import { createContext, type ReactNode, useContext, useMemo, useRef, useState } from 'react';
import { i18n } from '@/i18n/setup';
import { alert } from '@/platform/dialogs';

interface ParticipationActionGuard {
  setBusy(busy: boolean): void;
  /** Runs the action, or ignores it with a message while another change is running. */
  request(action: () => void): void;
}

const Guard = createContext<ParticipationActionGuard>({
  setBusy() {},
  request: (action) => action(),
});

const Busy = createContext(false);

const askToWait = () => alert(i18n.t('agent_mode_applying'));

/** While an agent in a room is being changed, its screen can't be closed and allows no other action. */
export function AgentParticipationMutationBoundary({ children }: { children: ReactNode }) {
  const [isBusy, setIsBusy] = useState(false);
  // `isBusy` changes only when the screen is drawn again. A second press may come earlier.
  const isBusyNow = useRef(false);
  usePreventRemove(isBusy, askToWait);
  const guard = useMemo<ParticipationActionGuard>(
    () => ({
      setBusy(busy) {
        isBusyNow.current = busy;
        setIsBusy(busy);
      },
      request: (action) => (isBusyNow.current ? askToWait() : action()),
    }),
    [],
  );
  return (
    <Guard value={guard}>
      <Busy value={isBusy}>{children}</Busy>
    </Guard>
  );
}

export const useParticipationActionGuard = () => useContext(Guard);

export const useIsParticipationBusy = () => useContext(Busy);
