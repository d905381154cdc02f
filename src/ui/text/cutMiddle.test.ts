import { expect, test } from 'vitest';
import { cutMiddle } from './cutMiddle';

test.each([
  ['atlas-web', 9, 'atlas-web'],
  ['/tmp/vantorel/atlas-web', 12, '/tmp/v…s-web'],
  ['Studio · a very long name', 9, 'Stud…name'],
  ['two words that part', 8, 'two…part'],
  ['客户资料-二零二六年度汇总', 6, '客户资…汇总'],
  ['👩‍💻👨‍👩‍👧🇨🇳👍🏽👩‍💻', 3, '👩‍💻…👩‍💻'],
  ['anything', 1, '…'],
])('"%s" in a line of %i letters', (name, limit, shown) => {
  const lengthOf = (text: string) => [...new Intl.Segmenter().segment(text)].length;
  expect(cutMiddle(name, (text) => lengthOf(text) <= limit)).toBe(shown);
});
