import { usePreventRemove } from 'expo-router/react-navigation';
import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { i18n } from '@/i18n/setup';
import { alert } from '@/platform/dialogs';
import { useBriefLock } from '@/ui/useBriefLock';

interface ParticipationActionGuard {
  setBusy(busy: boolean): void;
  /** Runs the action. While the screen can't be left, tells the person to wait instead. */
  request(action: () => void): void;
}

const Guard = createContext<ParticipationActionGuard>({
  setBusy() {},
  request: (action) => action(),
});

const Busy = createContext(false);

const askToWait = () => alert(i18n.t('agent_mode_applying'));

/** While an agent in a room is being changed, its screen can't be left for a while. */
export function AgentParticipationMutationBoundary({ children }: { children: ReactNode }) {
  const [isBusy, setIsBusy] = useState(false);
  const isLocked = useBriefLock(isBusy);
  // `isLocked` changes only when the screen is drawn again. A second press may come earlier.
  const isLockedNow = useRef(false);
  useEffect(() => {
    isLockedNow.current = isLocked;
  }, [isLocked]);
  usePreventRemove(isLocked, askToWait);
  const guard = useMemo<ParticipationActionGuard>(
    () => ({
      setBusy(busy) {
        isLockedNow.current = busy;
        setIsBusy(busy);
      },
      request: (action) => (isLockedNow.current ? askToWait() : action()),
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
