/*
 * Binds the keys for the quick switcher, the list of shortcuts and a new session like the current
 * one. One state value holds which of the two sheets is shown, so opening one closes the other.
 * For a new session, the path, the known sessions and the open sheets are gathered and handed to
 * the shortcut's handler, together with the callbacks that create, store and show it.
 */
import { type Href, usePathname } from 'expo-router';
import { useState } from 'react';
import { APP_SHORTCUTS } from '@/model/screen/keyboardShortcut';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { type SheetsStore, useSheetsStore } from '@/model/stores/sheetsStore';
import { surface } from '@/platform/surface';
import { sessionHref } from '@/projects/session-row/sessionHref';
import { handleContextNewSessionShortcut } from '@/shell/shortcuts/contextNewSession';
import { KeyboardShortcutsSheet } from '@/shell/shortcuts/KeyboardShortcutsSheet';
import { QuickSwitcherSheet } from '@/shell/shortcuts/QuickSwitcherSheet';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { sessionAccountClient } from '@/sync/account/clients/sessionAccountClient';
import { useKeyboardShortcut } from '@/ui/input/useKeyboardShortcut';
import { tellFailed } from '@/ui/status/tellFailed';

/**
 * Covers the sheets in the shared store. The two sheets of this component are not in it, so the
 * caller checks `shown` as well.
 */
const isAnySheetOpen = (sheets: SheetsStore): boolean =>
  sheets.machinePickerOpen ||
  sheets.addMachineOpen ||
  sheets.attachOpen ||
  sheets.projectLaunchOpen ||
  sheets.fileDrawerOpen ||
  sheets.fileRefPickerOpen;

interface Props {
  navigate(href: Href): void;
}

/** The keyboard shortcuts of all signed-in screens, and the sheets that they open. */
export function AppShortcuts({ navigate }: Props) {
  const pathname = usePathname();
  const [shown, show] = useState<'switcher' | 'shortcuts' | null>(null);
  const close = () => show(null);

  function startSessionLikeThis(): void {
    // Both stores are read when the key is pressed. The values are then current, and the component
    // doesn't render again whenever a session or a sheet changes.
    const sheets = useSheetsStore.getState();
    const { sessions, upsertSession } = useSessionsStore.getState();
    handleContextNewSessionShortcut({
      pathname,
      sessions,
      hasOpenModal: shown !== null || isAnySheetOpen(sheets),
      desktopControlSurface: surface === 'desktop',
      createSession: sessionAccountClient.createSession,
      openFullFlow: sheets.openMachinePicker,
      // A failure to save is dropped here, so it doesn't reach the error message below as if the
      // session had not been created.
      persistSession: (session) => accountRuntime.persistSession(session).catch(() => {}),
      upsertSession,
      navigateToSession: (id) => navigate(sessionHref(id)),
    }).catch((error) => tellFailed('error', error));
  }

  useKeyboardShortcut(APP_SHORTCUTS.switcher, true, () => show('switcher'));
  useKeyboardShortcut(APP_SHORTCUTS.help, true, () => show('shortcuts'));
  useKeyboardShortcut(
    { key: 'n', metaOrCtrl: true, allowEditable: true },
    true,
    startSessionLikeThis,
  );

  return (
    <>
      <QuickSwitcherSheet visible={shown === 'switcher'} onClose={close} navigate={navigate} />
      <KeyboardShortcutsSheet visible={shown === 'shortcuts'} onClose={close} />
    </>
  );
}
