import { expect, test } from 'vitest';
import { getDesktopRoomWorkspaceMode, getDesktopSplitWidth } from './splitLayout';

test.each([
  [719, true, 'single'],
  [720, true, 'split'],
  [1280, false, 'single'],
])('at %i px, with agents: %s, the workspace is %s', (width, hasAgents, mode) => {
  expect(getDesktopRoomWorkspaceMode(width, hasAgents)).toBe(mode);
});

test.each([
  // Panel, available width, chosen width, [resulting width, minimum, maximum].
  ['roomSplitWidth', 1000, null, [500, 360, 640]],
  ['roomSplitWidth', 1000, 900, [640, 360, 640]],
  ['roomSplitWidth', 1000, 240, [360, 360, 640]],
  ['roomSplitWidth', 700, 500, [360, 360, 360]],
  ['roomSplitWidth', 0, null, [360, 360, 360]],
  ['agentNavigationWidth', 1000, null, [280, 280, 320]],
  ['agentNavigationWidth', 660, 300, [300, 280, 320]],
  ['agentNavigationWidth', 600, 300, [280, 280, 320]],
] as const)(
  'the width and limits of %s in %i px, if %s is wanted',
  (panel, available, wanted, [width, minimum, maximum]) => {
    expect(getDesktopSplitWidth(panel, available, wanted)).toEqual({ width, minimum, maximum });
  },
);
