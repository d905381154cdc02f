/**
 * The languages of the app. If you add one, the compiler names every place that needs a text or a format
 * for it.
 */
export const LANGUAGES = ['zh', 'en'] as const;

export type Language = (typeof LANGUAGES)[number];

/** The language of a code such as "en-GB". Undefined if the app has no texts in this language. */
export const languageOf = (code: string): Language | undefined =>
  LANGUAGES.find((language) => code.toLowerCase().startsWith(language));

/** The language that a press on a language button switches to. After the last one, it is the first. */
export const nextLanguage = (code: string): Language =>
  LANGUAGES[LANGUAGES.indexOf(languageOf(code) as Language) + 1] ?? LANGUAGES[0];
