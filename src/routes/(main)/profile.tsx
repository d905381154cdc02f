import { ProfileScreen } from '@/settings/ProfileScreen';
import { RootTabFrame } from '@/shell/tabs/RootTabFrame';

export default function ProfileRoute() {
  return (
    <RootTabFrame tab="settings">
      <ProfileScreen />
    </RootTabFrame>
  );
}
