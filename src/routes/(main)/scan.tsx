import { Redirect } from 'expo-router';
import { surface } from '@/platform/surface';
import { ScanScreen } from '@/scan/ScanScreen';

/** Only the phone can scan. On a computer, machines are added in the list of machines. */
export default function ScanRoute() {
  return surface === 'phone' ? <ScanScreen /> : <Redirect href="/(main)/machines" />;
}
