import { expect, test } from 'vitest';
import { languageCookie, languageFromCookies } from './webLanguage';

test.each([
  ['rooms.vantorel.example', 'https:', 'Domain=vantorel.example; Secure'],
  ['localhost', 'http:', ''],
  ['notvantorel.example', 'https:', 'Secure'],
])(
  'a page on %s shares its language with the other pages of the same site',
  (hostname, protocol, rest) => {
    const cookie = languageCookie('en', { hostname, protocol }, 'vantorel.example');
    const plain = 'vantorel_language_v2=en; Max-Age=31536000; Path=/; SameSite=Lax';
    expect(cookie).toBe(rest ? `${plain}; ${rest}` : plain);
  },
);

test('a language without texts is ignored', () => {
  expect(languageFromCookies('a=1; vantorel_language_v2=zh; b=2')).toBe('zh');
  expect(languageFromCookies('vantorel_language_v2=fr')).toBeNull();
  expect(languageFromCookies('x_vantorel_language_v2=en')).toBeNull();
});
