import { createDesktopControl } from '@/desktop/machines/thisComputer/desktopControl';
import { useModel } from '@/ui/useModel';

/** Follows the state of this computer while the component is mounted. */
export function useDesktopControlState() {
  const [state, { bridge, refresh }] = useModel(() => createDesktopControl(), []);
  return { ...state, bridge, refresh };
}

export type DesktopControlView = ReturnType<typeof useDesktopControlState>;
