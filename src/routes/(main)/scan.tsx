import { Redirect } from 'expo-router';
import { surface } from '@/platform/surface';
import { ScanScreen } from '@/scan/ScanScreen';

/** Scanning is the phone's; a computer adds machines in their list. */
export default function ScanRoute() {
  return surface === 'phone' ? <ScanScreen /> : <Redirect href="/(main)/machines" />;
}
