import { Redirect, useFocusEffect, useLocalSearchParams } from 'expo-router';
import { useCallback } from 'react';
import { useAuthStore } from '@/service/sign-in/authStore';
import { readNotificationTarget } from '@/shell/push/notificationTarget';
import { openNotification } from '@/shell/push/openNotification';
import { Screen } from '@/ui/frame/Screen';
import { LoadState } from '@/ui/status/LoadState';

/**
 * The screen at an address that contains a notification's room or session. Does the same as opening the
 * notification.
 */
export function NativeNotificationOpenScreen() {
  const { roomId, sessionId } = readNotificationTarget(useLocalSearchParams());
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);

  useFocusEffect(
    useCallback(() => void openNotification({ roomId, sessionId }), [roomId, sessionId]),
  );

  if (!isAuthenticated) return <Redirect href="/(auth)/login" />;
  return (
    <Screen>
      <LoadState state="loading" />
    </Screen>
  );
}
