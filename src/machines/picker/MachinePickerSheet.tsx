import { useRouter } from 'expo-router';
import { useEffect } from 'react';
import { useSheetsStore } from '@/model/stores/sheetsStore';

/** Draws nothing: whoever asks the sheets store for the picker is led to its screen. */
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
