import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { readable } from '@/model/screen/screenModel';

/** Reloads the machines whenever the screen comes to the front. `failed` is about the latest reload. */
export function createMachineRefresh(reload: () => Promise<unknown>) {
  const store = createStore(() => ({ failed: false }));
  const reloads = currentOnly();

  async function refresh(): Promise<void> {
    const isCurrent = reloads.begin();
    const failed = await reload().then(
      () => false,
      () => true,
    );
    if (isCurrent()) store.setState({ failed });
  }

  return {
    ...readable(store),
    refresh,
    focus(): () => void {
      void refresh();
      return reloads.cancel;
    },
  };
}
