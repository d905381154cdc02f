import { expect, test } from 'vitest';
import {
  filterDesktopModels,
  resolveDesktopContextControlMode,
  resolveDesktopModelControl,
  toggleDesktopContextMenu,
} from './contextControlRules';

test.each([
  ['one model', 1, 'a', false, false, 'status'],
  ['one model of a named agent', 1, 'a', true, false, 'menu'],
  ['several models of a manager', 3, 'a', true, true, 'status'],
  ['a model that the machine does not list', 0, 'a', false, false, 'status'],
  ['no model at all', 0, ' ', true, false, 'hidden'],
])('the control for %s', (_, modelCount, configuredModelId, canFollowAgentModel, manager, mode) => {
  const session = { modelCount, configuredModelId, canFollowAgentModel, manager };
  const { visible, canSwitch } = resolveDesktopModelControl(session);
  expect(resolveDesktopContextControlMode({ visible, optionCount: canSwitch ? 2 : 1 })).toBe(mode);
});

test('a click closes an open menu, and opens a closed one unless a choice is being saved', () => {
  expect(toggleDesktopContextMenu(true, 'status', true)).toBe(false);
  expect(toggleDesktopContextMenu(false, 'menu', true)).toBe(false);
  expect(toggleDesktopContextMenu(false, 'menu')).toBe(true);
});

test.each([
  [' LARGE ', ['large']],
  ['Fast', ['small']],
  ['  ', ['large', 'small']],
])('the models that the search "%s" finds', (query, found) => {
  const models = [
    { id: 'large', name: 'L' },
    { id: 'small', name: 'S', description: 'fast' },
  ];
  expect(filterDesktopModels(models, query).map(({ id }) => id)).toEqual(found);
});
