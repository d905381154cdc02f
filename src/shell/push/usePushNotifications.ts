import { useEffect, useState } from 'react';
import { surface } from '@/platform/surface';
import { useAuthStore } from '@/service/sign-in/authStore';
import { listenToJPush, startPush } from '@/shell/push/startPush';

/**
 * Keeps the phone registered for notifications while somebody is signed in. Returns the system's push
 * token.
 */
export function usePushNotifications(): string | null {
  const accessToken = useAuthStore((state) => state.token);
  const [pushToken, setPushToken] = useState<string | null>(null);

  useEffect(() => {
    if (surface !== 'phone') return;
    return accessToken ? startPush(setPushToken) : listenToJPush();
  }, [accessToken]);

  return pushToken;
}
