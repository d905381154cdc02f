import { expect, test } from 'vitest';
import { getDirLabel } from './launchLabels';

test.each([
  ['~', 'Home'],
  ['~/proj', 'proj'],
  ['/', '/'],
  ['/code/proj/', '/code/proj/'],
  ['C:\\work\\proj', 'C:\\work\\proj'],
])('the folder %s is called %s', (workDir, label) => {
  expect(getDirLabel(workDir, 'Home')).toBe(label);
});
