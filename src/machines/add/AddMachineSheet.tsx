import { router } from 'expo-router';
import { useEffect } from 'react';
import { useSheetsStore } from '@/model/stores/sheetsStore';

/** Draws nothing: it takes whoever asks to add a machine to that screen. */
export function AddMachineSheet() {
  const isAsked = useSheetsStore((state) => state.addMachineOpen);
  useEffect(() => {
    if (!isAsked) return;
    useSheetsStore.getState().closeAddMachine();
    router.navigate('/(main)/add-machine');
  }, [isAsked]);
  return null;
}
