/*
 * Two effects share the refs: one notes the last focused test id while the settings are closed,
 * the other moves the focus when they open or close.
 */
import { useEffect, useRef } from 'react';
import { resolveDesktopSettingsReturnFocusTestId } from '@/desktop/window/place/settingsReturn';
import { focusTestId } from '@/ui/desktop/focusTestId';

/** Moves the focus into the settings when they open, and back to the previous control when they close. */
export function useSettingsFocus(settingsOpen: boolean): void {
  const lastFocused = useRef<string | null>(null);
  // Starts with the current value, so the first render moves no focus.
  const wereOpen = useRef(settingsOpen);

  useEffect(() => {
    // Without listening while the settings are open, their own controls cannot replace the
    // remembered one.
    if (settingsOpen) return;
    const remember = ({ target }: FocusEvent) => {
      const testID = target instanceof HTMLElement && target.dataset.testid;
      if (testID) lastFocused.current = testID;
    };
    document.addEventListener('focusin', remember);
    return () => document.removeEventListener('focusin', remember);
  }, [settingsOpen]);

  useEffect(() => {
    if (wereOpen.current === settingsOpen) return;
    wereOpen.current = settingsOpen;
    return settingsOpen
      ? focusTestId('desktop-settings-back')
      : focusTestId(
          resolveDesktopSettingsReturnFocusTestId(lastFocused.current),
          'sidebar-open-settings',
        );
  }, [settingsOpen]);
}
