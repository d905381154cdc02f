import { type Stack, useRouter } from 'expo-router';
import { type ComponentProps, useEffect, useRef } from 'react';
import { View } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { phoneChatPorts } from '@/chat/phoneChatPorts';
import { startWaitingMessages } from '@/chat/sending/waitingMessages';
import { useChatPageAhead } from '@/chat-page/useChatPageAhead';
import { AddMachineSheet, MachinePickerSheet } from '@/machines/sheetRoutes';
import { UpgradeDialogHost } from '@/machines/upgrade/UpgradeDialogHost';
import { dismissDialogs } from '@/platform/dialogs/drawnDialogs';
import { ProjectLaunchSheet } from '@/projects/launch/ProjectLaunchSheet';
import { startRoomExits } from '@/rooms/agents/roomExit';
import { ensureDetected } from '@/service/http/serverAddress';
import { useAuthStore } from '@/service/sign-in/authStore';
import { AttachSheet } from '@/shell/AttachSheet';
import { MainStack } from '@/shell/MainStack';
import { SavingNotice } from '@/shell/SavingNotice';
import { SignInRedirect } from '@/shell/SignInRedirect';
import { AppShortcuts } from '@/shell/shortcuts/AppShortcuts';
import { MobileRootTabBar } from '@/shell/tabs/MobileRootTabBar';
import { tabOfRoute } from '@/shell/tabs/mobileRootTab';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { useNetworkStatus } from '@/sync/relay/status/useNetworkStatus';
import { useSync } from '@/sync/useSync';
import { BottomEdgeTaken } from '@/ui/frame/Screen';
import { themedStyles } from '@/ui/theme/themedStyles';

/** The frame around all screens of a signed-in person. */
export function MainLayout() {
  const accountId = useAuthStore((state) => (state.isAuthenticated ? state.user?.id : undefined));
  const lastAccountId = useRef(accountId);
  if (accountId) lastAccountId.current = accountId;
  return accountId ? <SignedInFrame /> : <SignInRedirect leftBy={lastAccountId.current} />;
}

function SignedInFrame() {
  const styles = useStyles();
  const router = useRouter();
  useSync();
  useChatPageAhead();

  useEffect(() => startWaitingMessages(phoneChatPorts), []);
  useEffect(startRoomExits, []);
  // A sign-out closes the open dialogs.
  useEffect(() => dismissDialogs, []);

  useEffect(() => {
    ensureDetected().catch(() => {});
  }, []);

  return (
    <View style={styles.frame}>
      {/* Measures the space for the screens alone: above `SavingNotice`, they need none for the system's bar. */}
      <SafeAreaProvider>
        <MainStack screenLayout={rootTabFrame} />
      </SafeAreaProvider>
      <SavingNotice />
      <MachinePickerSheet />
      <AddMachineSheet />
      <UpgradeDialogHost />
      <AttachSheet />
      <ProjectLaunchSheet />
      <AppShortcuts navigate={router.navigate} />
      <NetworkWatch />
    </View>
  );
}

/**
 * Connects to the relay again when the device is back online. This is a component of its own, so that a change of
 * the network doesn't draw the whole frame again.
 */
function NetworkWatch() {
  const network = useNetworkStatus();
  useEffect(() => {
    if (network === 'online') accountRuntime.reconnect('network-restored').catch(() => {});
  }, [network]);
  return null;
}

/** Adds the tab bar to the screens of the root tabs, so that the features need not know about tabs. */
const rootTabFrame: ComponentProps<typeof Stack>['screenLayout'] = ({ route, children }) => {
  const tab = tabOfRoute(route.name);
  if (!tab) return children;
  return (
    <View style={{ flex: 1 }}>
      <BottomEdgeTaken value>{children}</BottomEdgeTaken>
      <MobileRootTabBar active={tab} />
    </View>
  );
};

const useStyles = themedStyles((colors) => ({ frame: { flex: 1, backgroundColor: colors.bg } }));
