import { useLocalSearchParams } from 'expo-router';
import { DesktopAddMachineScreen } from './add/DesktopAddMachineScreen';
import { DesktopMachinesScreen } from './list/DesktopMachinesScreen';

export function DesktopMachinesRoute() {
  const { add } = useLocalSearchParams<{ add?: string }>();
  return add === '1' ? <DesktopAddMachineScreen /> : <DesktopMachinesScreen />;
}
