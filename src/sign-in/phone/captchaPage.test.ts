/*
 * Tests both ends of the captcha's messages: the script that posts them and the function that
 * reads them. `runPage` cuts the inline script out of the built page and runs it in a Node
 * context, where small fakes replace the web view and the vendor's class.
 */
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { buildCaptchaPage, readCaptchaMessage } from './captchaPage';

/** Runs the page's own script with a fake vendor's script, and returns the posted messages. */
function runPage(appId: string, vendor?: (appId: string, done: (result: object) => void) => void) {
  const page = buildCaptchaPage(appId, 'https://captcha.example/script.js');
  // The vendor's script element has a `src`, so only the inline one matches a bare `<script>` with
  // a line break. An id that could close the element would cut the script short here.
  const script = page.split('<script>\n')[1]?.split('</script>')[0] ?? '';
  const posted: string[] = [];
  runInNewContext(script, {
    // Runs the load handler immediately, as there is no page to wait for.
    addEventListener: (_type: string, run: () => void) => run(),
    window: { ReactNativeWebView: { postMessage: (text: string) => posted.push(text) } },
    TencentCaptcha:
      vendor &&
      class {
        constructor(
          private id: string,
          private done: (result: object) => void,
        ) {}
        show() {
          vendor(this.id, this.done);
        }
      },
  });
  return posted;
}

test.each(['190000001', `a"b\\c'd`, '</script><script>alert(1)'])(
  'the vendor gets the id %s unchanged and its result is posted whole',
  (id) => {
    const seen: string[] = [];
    const posted = runPage(id, (appId, done) => {
      seen.push(appId);
      done({ ret: 0, ticket: 't', randstr: 'r', bizState: 1 });
    });
    expect(seen).toEqual([id]);
    expect(posted).toEqual(['{"ret":0,"ticket":"t","randstr":"r","bizState":1}']);
  },
);

test('if the vendor’s script is missing, the page reports a failure', () => {
  // Without a vendor, `TencentCaptcha` is undefined, so `new` throws and the page's `catch` posts
  // -1.
  const [message = ''] = runPage('1');
  expect(JSON.parse(message).ret).toBe(-1);
  expect(readCaptchaMessage(message).kind).toBe('failed');
});

// A `ret` of 0 isn't enough: with an empty `randstr`, the captcha counts as closed, not solved.
test.each([
  ['{"ret":0,"ticket":"t","randstr":"r"}', { kind: 'solved', ticket: 't', randstr: 'r' }],
  ['{"ret":0,"ticket":"t","randstr":""}', { kind: 'closed' }],
  ['{"ret":2}', { kind: 'open' }],
  ['{"ret":21}', { kind: 'closed' }],
  ['null', { kind: 'closed' }],
  ['not json', { kind: 'closed' }],
])('the message %s is read as %o', (text, outcome) => {
  expect(readCaptchaMessage(text)).toEqual(outcome);
});
