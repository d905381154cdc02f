import { BareSettingsScreen } from '@/shell/BareSettingsScreen';
import { RootTabFrame } from '@/shell/tabs/RootTabFrame';

export default function ProfileRoute() {
  return (
    <RootTabFrame tab="settings">
      <BareSettingsScreen />
    </RootTabFrame>
  );
}
