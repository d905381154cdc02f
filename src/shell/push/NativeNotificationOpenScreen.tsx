import { Redirect, useLocalSearchParams } from 'expo-router';
import { useEffect } from 'react';
import { useAuthStore } from '@/service/sign-in/authStore';
import { readNotificationTarget } from '@/shell/push/notificationTarget';
import { openNotification } from '@/shell/push/openNotification';
import { Screen } from '@/ui/frame/Screen';
import { LoadState } from '@/ui/status/LoadState';

/** Opening this address has the same effect as opening a notification with the same ids. */
export function NativeNotificationOpenScreen() {
  const { roomId, sessionId } = readNotificationTarget(useLocalSearchParams());
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);

  useEffect(() => {
    let shown = true;
    void openNotification({ roomId, sessionId }, () => shown);
    return () => {
      shown = false;
    };
  }, [roomId, sessionId]);

  if (!isAuthenticated) return <Redirect href="/(auth)/login" />;
  return (
    <Screen>
      <LoadState state="loading" />
    </Screen>
  );
}
