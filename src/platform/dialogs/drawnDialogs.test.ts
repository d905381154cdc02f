import { afterEach, expect, test, vi } from 'vitest';
import { alert, confirm } from '.';
import { chooseButton, dismissDialog, dismissDialogs, drawnDialogs } from './drawnDialogs';

const top = () => {
  const dialog = drawnDialogs.getState().stack.at(-1);
  if (!dialog) throw new Error('No dialog is open.');
  return dialog;
};
const press = (text: string) => {
  const button = top().buttons.find((candidate) => candidate.text === text);
  if (!button) throw new Error(`No button says ${text}.`);
  chooseButton(top(), button);
};

afterEach(() => drawnDialogs.setState({ stack: [] }));

test('a button may open the next dialog', () => {
  const deleted = vi.fn();
  alert('Notes', undefined, [
    { text: 'Pin' },
    { text: 'Delete', onPress: () => alert('Delete?', '', [{ text: 'Yes', onPress: deleted }]) },
    { text: 'Cancel', style: 'cancel' },
  ]);
  press('Delete');
  expect(drawnDialogs.getState().stack.map(({ title }) => title)).toEqual(['Delete?']);
  press('Yes');
  expect(deleted).toHaveBeenCalledOnce();
  expect(drawnDialogs.getState().stack).toEqual([]);
});

test('a second press on the button of a closed dialog does nothing', () => {
  const pressed = vi.fn();
  alert('Saved', undefined, [{ text: 'Go', onPress: pressed }]);
  const dialog = top();
  for (const _ of [1, 2]) chooseButton(dialog, dialog.buttons[0] ?? { text: '' });
  expect(pressed).toHaveBeenCalledOnce();
});

test('closing a confirmation without a choice means no', async () => {
  const labels = { title: 'Leave?', confirmLabel: 'Leave', cancelLabel: 'Stay' };
  const left = confirm(labels);
  dismissDialog(top());
  const confirmed = confirm(labels);
  press('Leave');
  expect([await left, await confirmed]).toEqual([false, true]);
});

test('a dialog without "cancel" stays until the person has chosen, or all dialogs are closed', () => {
  alert('Pick one', undefined, [{ text: 'A' }, { text: 'B' }]);
  dismissDialog(top());
  expect(top().title).toBe('Pick one');
  dismissDialogs();
  expect(drawnDialogs.getState().stack).toEqual([]);
});
