import { expect, test, vi } from 'vitest';
import { drawnDialogs } from './drawnDialogs';
import { alert } from './index.native';

type Ending = () => void;
const shown = vi.hoisted(() => [] as { press: Ending; dismiss: Ending }[]);
vi.mock('react-native', () => ({
  ActionSheetIOS: {},
  Platform: { OS: 'android' },
  Alert: {
    alert(_title: string, _message: string, buttons: { onPress: Ending }[], options: object) {
      const { onDismiss: dismiss } = options as { onDismiss: Ending };
      // Like Android, cancels the alert that is already open.
      shown.at(-1)?.dismiss();
      shown.push({ press: () => buttons[0]?.onPress(), dismiss });
    },
  },
}));
vi.mock('@/platform/appState', () => ({ getAppActivity: () => 'active' }));

test('a second alert does not close the first one, whose button still works', () => {
  const goBack = vi.fn();
  alert('Paired', undefined, [{ text: 'OK', onPress: goBack }], { requiresChoice: true });
  alert('Upload failed');
  expect(drawnDialogs.getState().stack.map(({ title }) => title)).toEqual(['Upload failed']);
  shown[0]?.press();
  expect(goBack).toHaveBeenCalledOnce();
  alert('Saved');
  expect(shown).toHaveLength(2);
});
