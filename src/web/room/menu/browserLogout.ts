import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';

/** Leads away from the room only once the service has ended this browser's access. */
export function createBrowserLogout(logOut: () => Promise<void>, leave: () => void) {
  const store = createStore(() => ({ busy: false, failed: false }));
  return {
    ...readable(store),
    async press(): Promise<void> {
      if (store.getState().busy) return;
      store.setState({ busy: true, failed: false });
      const failed = await logOut().then(
        () => false,
        () => true,
      );
      if (!failed) leave();
      store.setState({ busy: false, failed });
    },
  };
}
