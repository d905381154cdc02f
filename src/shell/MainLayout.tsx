import { useRouter } from 'expo-router';
import { useEffect, useRef } from 'react';
import { View } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { phoneChatPorts } from '@/chat/phoneChatPorts';
import { startWaitingMessages } from '@/chat/sending/waitingMessages';
import { useChatPageAhead } from '@/chat-page/useChatPageAhead';
import { AddMachineSheet, MachinePickerSheet } from '@/machines/sheetRoutes';
import { UpgradeDialogHost } from '@/machines/upgrade/UpgradeDialogHost';
import { dismissDialogs } from '@/platform/dialogs/drawnDialogs';
import { ProjectLaunchSheet } from '@/projects/launch/ProjectLaunchSheet';
import { ensureDetected } from '@/service/http/serverAddress';
import { useAuthStore } from '@/service/sign-in/authStore';
import { AttachSheet } from '@/shell/AttachSheet';
import { MainStack } from '@/shell/MainStack';
import { SavingNotice } from '@/shell/SavingNotice';
import { SignInRedirect } from '@/shell/SignInRedirect';
import { AppShortcuts } from '@/shell/shortcuts/AppShortcuts';
import { rootTabFrame } from '@/shell/tabs/rootTabFrame';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { useNetworkStatus } from '@/sync/relay/status/useNetworkStatus';
import { useSync } from '@/sync/useSync';
import { themedStyles } from '@/ui/theme/themedStyles';

/** The frame of everything that a signed-in person sees. */
export function MainLayout() {
  const accountId = useAuthStore((state) => (state.isAuthenticated ? state.user?.id : undefined));
  const lastAccountId = useRef(accountId);
  if (accountId) lastAccountId.current = accountId;
  return accountId ? <SignedInFrame /> : <SignInRedirect leftBy={lastAccountId.current} />;
}

function SignedInFrame() {
  const styles = useStyles();
  const router = useRouter();
  const network = useNetworkStatus();
  useSync();
  useChatPageAhead();

  useEffect(() => startWaitingMessages(phoneChatPorts), []);
  useEffect(() => dismissDialogs, []);

  useEffect(() => {
    ensureDetected().catch(() => {});
  }, []);

  useEffect(() => {
    if (network === 'online') accountRuntime.reconnect('network-restored').catch(() => {});
  }, [network]);

  return (
    <View style={styles.frame}>
      {/* The screens keep clear of the system's bar only where they reach it. */}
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
    </View>
  );
}

const useStyles = themedStyles((colors) => ({ frame: { flex: 1, backgroundColor: colors.bg } }));
