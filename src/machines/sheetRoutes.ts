import { useRouter } from 'expo-router';
import { useEffect } from 'react';
import { useSheetsStore } from '@/model/stores/sheetsStore';

// On the phone, these two sheets are screens of their own. The components here draw nothing. When the sheets
// store opens a sheet, its component navigates to the screen.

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
