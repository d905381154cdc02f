import { LANGUAGES, type Language } from '@/model/text/language';
import { surface } from '@/platform/surface';
import { PUBLIC_SITE_URL } from '@/service/settings';

const cookieName = 'vantorel_language_v2';

/** All pages of the public site use the same language, so the cookie is set for their common domain. */
export function languageCookie(
  language: Language,
  page: { hostname: string; protocol: string },
  publicDomain: string,
): string {
  const isPublicSite = page.hostname === publicDomain || page.hostname.endsWith(`.${publicDomain}`);
  return [
    `${cookieName}=${language}`,
    'Max-Age=31536000',
    'Path=/',
    'SameSite=Lax',
    ...(isPublicSite ? [`Domain=${publicDomain}`] : []),
    ...(page.protocol === 'https:' ? ['Secure'] : []),
  ].join('; ');
}

export function languageFromCookies(cookies: string): Language | null {
  const entry = cookies.split(/;\s*/).find((cookie) => cookie.startsWith(`${cookieName}=`));
  const language = entry?.slice(cookieName.length + 1);
  return LANGUAGES.find((known) => known === language) ?? null;
}

const hasCookies = surface === 'browser' && typeof document !== 'undefined';

export function readWebLanguagePreference(): Language | null {
  try {
    return hasCookies ? languageFromCookies(document.cookie) : null;
  } catch {
    return null;
  }
}

export function persistWebLanguagePreference(language: Language): void {
  try {
    if (!hasCookies) return;
    // biome-ignore lint/suspicious/noDocumentCookie: not every browser has the newer `cookieStore`
    document.cookie = languageCookie(language, location, new URL(PUBLIC_SITE_URL).hostname);
  } catch {
    // If the page may not store cookies, the choice is lost when the page is closed.
  }
}
