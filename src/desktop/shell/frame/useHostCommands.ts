import { useEffect } from 'react';
import { type DesktopHostCommand, getDesktopControlBridge } from '@/platform/desktopHost/bridge';
import { useLatest } from '@/ui/useLatest';

/** Answers what the person chose in the window's own menu or by its shortcuts. */
export function useHostCommands(answers: Record<DesktopHostCommand, () => void>): void {
  const latest = useLatest(answers);
  useEffect(
    () =>
      getDesktopControlBridge()?.app?.subscribeCommands?.(({ command }) => {
        if (Object.hasOwn(latest(), command)) latest()[command]();
      }),
    [latest],
  );
}
