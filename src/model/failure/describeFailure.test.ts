import { expect, test } from 'vitest';
import { describeFailure } from '@/model/failure/describeFailure';

test.each([
  [new Error('{"error":"qr_not_found"}'), 'qr_not_found'],
  [new Error('{"error":"Bad Request","message":"名称太长"}'), '名称太长'],
  [new Error('{"message":"","error":{"code":7,"message":"Disk full"}}'), 'Disk full'],
  [new Error('Request timeout'), 'Request timeout'],
  [new Error('{"error":"cut of'), '{"error":"cut of'],
  [new Error('404'), '404'],
  ['Machine is offline', 'Machine is offline'],
  [{ code: 'FORBIDDEN', message: 'Not yours' }, 'Not yours'],
  [new Error('{"ok":false}'), 'Unknown'],
  [new Error(' '), 'Unknown'],
  [new Error('Request req_1798327630712_21 timed out'), 'Unknown'],
  [undefined, 'Unknown'],
])('%s is shown as "%s"', (error, shown) => {
  expect(describeFailure(error, 'Unknown')).toBe(shown);
});
