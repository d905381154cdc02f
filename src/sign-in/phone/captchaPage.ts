import { i18n } from '@/i18n/setup';
import { CAPTCHA_SCRIPT_URL } from '@/service/settings';

export type CaptchaOutcome =
  { kind: 'solved'; ticket: string; randstr: string } | { kind: 'open' | 'closed' | 'failed' };

/** The vendor's code for a captcha that the person has closed inside the page. The sheet stays open. */
const DISMISSED_IN_PAGE = 2;
/** Our own code: the vendor's script could not be loaded, or has thrown an error. */
const NOT_SHOWN = -1;

/** Quotes a text for use in a script, so that it can end neither the string nor the script element. */
const scriptLiteral = (text: string): string => JSON.stringify(text).replace(/</g, '\\u003c');

const attribute = (text: string): string =>
  text.replace(/&/g, '&amp;').replace(/"/g, '&quot;').replace(/</g, '&lt;');

/**
 * The vendor takes people for robots if it doesn't learn on which website they are. So the page names the
 * website in its requests, even where the app's own page keeps its address private.
 */
export function buildCaptchaPage(appId: string, scriptUrl = CAPTCHA_SCRIPT_URL): string {
  return `<!doctype html>
<html lang="${i18n.language}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="referrer" content="origin">
<style>body { margin: 0; background: #fff; }</style>
<script src="${attribute(scriptUrl)}"></script>
</head>
<body>
<script>
addEventListener('load', function () {
  function post(result) {
    if (window.ReactNativeWebView) window.ReactNativeWebView.postMessage(JSON.stringify(result));
  }
  try {
    new TencentCaptcha(${scriptLiteral(appId)}, post).show();
  } catch (error) {
    post({ ret: ${NOT_SHOWN}, err: String(error) });
  }
});
</script>
</body>
</html>`;
}

export function readCaptchaMessage(text: string): CaptchaOutcome {
  let result: unknown;
  try {
    result = JSON.parse(text);
  } catch {
    return { kind: 'closed' };
  }
  if (typeof result !== 'object' || result === null) return { kind: 'closed' };
  const { ret, ticket, randstr } = result as Record<string, unknown>;
  if (ret === 0 && typeof ticket === 'string' && typeof randstr === 'string' && ticket && randstr)
    return { kind: 'solved', ticket, randstr };
  if (ret === NOT_SHOWN) return { kind: 'failed' };
  return ret === DISMISSED_IN_PAGE ? { kind: 'open' } : { kind: 'closed' };
}
