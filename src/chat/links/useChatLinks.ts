import { router } from 'expo-router';
import { useMemo } from 'react';
import { i18n } from '@/i18n/setup';
import { getOfficialRoomLinkNavigationTarget } from '@/rooms/roomNavigation';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { sessionAccountClient } from '@/sync/account/sessionAccountClient';
import type { ToastType } from '@/ui/Toast';
import { useLatest } from '@/ui/useLatest';
import { openWorkerSession, type WorkerSessionOpener } from './openWorkerSession';

interface Inputs extends Pick<WorkerSessionOpener, 'session' | 'userId'> {
  showToast(message: string, type: ToastType): void;
}

/** What the phone does with the links of a conversation that lead to its own screens. */
export function useChatLinks(inputs: Inputs) {
  const latest = useLatest(inputs);
  return useMemo(() => {
    let isOpening = false;
    return {
      async onSessionPress(workerId: string): Promise<void> {
        if (isOpening) return;
        isOpening = true;
        await openWorkerSession(workerId, {
          ...latest(),
          getSession: sessionAccountClient.getSession,
          persistSession: accountRuntime.persistSession,
          navigate: (sessionId) =>
            router.push({ pathname: '/(main)/chat/[sessionId]', params: { sessionId } }),
          onUnavailable: () => latest().showToast(i18n.t('worker_session_unavailable'), 'error'),
        });
        isOpening = false;
      },

      onLinkPress(url: string): boolean {
        const phone = { platform: 'android', desktopControlSurface: false } as const;
        const target = getOfficialRoomLinkNavigationTarget({ url, ...phone });
        if (target) router.navigate(target);
        return target !== null;
      },
    };
  }, [latest]);
}
