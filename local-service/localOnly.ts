import type { IncomingHttpHeaders } from 'node:http';

const PRIVATE_HOST =
  /^(localhost|127(\.\d+){3}|\[::1\]|10(\.\d+){3}|192\.168(\.\d+){2}|172\.(1[6-9]|2\d|3[01])(\.\d+){2})$/;

/**
 * Whether a request comes from this computer or its own network. The service serves real files and accepts
 * any sign-in code, so a web page from the internet must not reach the service through the person's browser.
 */
export function isLocalRequest({ host, origin }: IncomingHttpHeaders): boolean {
  return isPrivate(`http://${host}`) && (origin === undefined || isPrivate(origin));
}

function isPrivate(url: string): boolean {
  try {
    return PRIVATE_HOST.test(new URL(url).hostname);
  } catch {
    return false;
  }
}
