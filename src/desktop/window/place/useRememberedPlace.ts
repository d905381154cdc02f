import { useGlobalSearchParams, usePathname } from 'expo-router';
import { useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import {
  forgetDesktopCrashRecoveryRoute,
  recordDesktopCrashRecoveryRoute,
} from '@/desktop/window/place/crashRecovery';
import { isDesktopWorkspaceRoot } from '@/desktop/window/place/recoveryHref';
import {
  captureDesktopSettingsReturnLocation,
  readDesktopWindowHref,
} from '@/desktop/window/place/settingsReturn';
import { desktopShellWindowState } from '@/desktop/window/windowState/windowState';
import { recordGone } from '@/ui/frame/RecordGone';

/** Remembers the open page of the workspace, for the next start and for the return from the settings. */
export function useRememberedPlace(accountId: string, settingsOpen: boolean): void {
  const pathname = usePathname();
  const query = JSON.stringify(useGlobalSearchParams());
  const isGone = useStore(recordGone, ({ isShown }) => isShown);
  const last = useRef<{ accountId: string; href: string } | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new query is a new place
  useEffect(() => {
    if (settingsOpen) {
      const known =
        last.current?.accountId === accountId
          ? last.current.href
          : desktopShellWindowState.get(accountId).href;
      return captureDesktopSettingsReturnLocation(known ?? '/');
    }
    // Waits for one frame, because only then has the router updated the window's address. If the
    // page changes several times at once, only the last page is remembered.
    const frame = requestAnimationFrame(() => {
      const href = readDesktopWindowHref();
      last.current = { accountId, href };
      // The root page only redirects, so it is not remembered.
      if (isDesktopWorkspaceRoot(pathname)) return;
      // The page only says that its session or project no longer exists.
      if (isGone) {
        desktopShellWindowState.forgetLocation(accountId, href);
        forgetDesktopCrashRecoveryRoute(accountId, href);
        return;
      }
      desktopShellWindowState.recordLocation(accountId, href);
      recordDesktopCrashRecoveryRoute(href, accountId);
    });
    return () => cancelAnimationFrame(frame);
  }, [accountId, pathname, query, settingsOpen, isGone]);
}
