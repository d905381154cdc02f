import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';

const STATUS = {
  saved: 'spaces_invite_qr_saved',
  'permission-denied': 'contact_save_permission',
  failed: 'contact_save_failed',
} as const;

interface QrSavingState {
  saving: boolean;
  status: (typeof STATUS)[keyof typeof STATUS] | null;
}

export function createQrSaving(saveQr: () => Promise<'saved' | 'permission-denied'>) {
  const store = createStore<QrSavingState>()(() => ({ saving: false, status: null }));
  return {
    ...readable(store),
    async save(): Promise<void> {
      if (store.getState().saving) return;
      store.setState({ saving: true, status: null });
      const outcome = await saveQr().catch(() => 'failed' as const);
      store.setState({ saving: false, status: STATUS[outcome] });
    },
  };
}
