import { BareScreen } from '@/shell/BareScreen';

export default function MachineInviteRoute() {
  return (
    <BareScreen
      testID="machine-invite-screen"
      title="machine_invite_title"
      icon="desktop-outline"
      text="bare_machine_invite"
      fallback="/(main)"
    />
  );
}
