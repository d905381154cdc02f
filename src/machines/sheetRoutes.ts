import { useRouter } from 'expo-router';
import { useEffect } from 'react';
import { useSheetsStore } from '@/model/stores/sheetsStore';

// These two are screens on the phone. The components draw nothing: when the sheets store is asked for a
// sheet, they open its screen.

export function MachinePickerSheet() {
  const router = useRouter();
  const isAskedFor = useSheetsStore((state) => state.machinePickerOpen);
  useEffect(() => {
    if (!isAskedFor) return;
    useSheetsStore.getState().closeMachinePicker();
    router.navigate('/(main)/create-project');
  }, [isAskedFor, router]);
  return null;
}

export function AddMachineSheet() {
  const router = useRouter();
  const isAskedFor = useSheetsStore((state) => state.addMachineOpen);
  useEffect(() => {
    if (!isAskedFor) return;
    useSheetsStore.getState().closeAddMachine();
    router.navigate('/(main)/add-machine');
  }, [isAskedFor, router]);
  return null;
}
