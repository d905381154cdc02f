import { createDesktopControl } from '@/desktop/machines/thisComputer/desktopControl';
import { useModel } from '@/ui/useModel';

/** Follows this computer's own service for as long as the caller is shown. */
export function useDesktopControlState() {
  const [state, { bridge, refresh }] = useModel(() => createDesktopControl(), []);
  return { ...state, bridge, refresh };
}

export type DesktopControlView = ReturnType<typeof useDesktopControlState>;
