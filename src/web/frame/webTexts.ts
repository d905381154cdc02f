import { common as englishWords } from '@/i18n/en/common';
import { roomGuest as englishGuest } from '@/i18n/en/roomGuest';
import { addAllTexts, addTexts, i18n } from '@/i18n/setup';
import { persistWebLanguagePreference, readWebLanguagePreference } from '@/i18n/webLanguage';
import { common as chineseWords } from '@/i18n/zh/common';
import { roomGuest as chineseGuest } from '@/i18n/zh/roomGuest';
import { type Language, languageOf } from '@/model/text/language';

// These texts are part of the first download, because they are needed before a page is loaded, for instance
// to say that loading has failed.
addAllTexts({
  zh: { ...chineseWords, ...chineseGuest },
  en: { ...englishWords, ...englishGuest },
});
void i18n.changeLanguage(readWebLanguagePreference() ?? 'zh');

const catalogs: Record<Language, () => Promise<Record<string, string>>> = {
  zh: async () => (await import('@/i18n/zh/web')).web,
  en: async () => (await import('@/i18n/en/web')).web,
};

export const webLanguage = (): Language => languageOf(i18n.language) ?? 'zh';

/** Loads the texts of a language. A browser loads only the language that it shows. */
export async function loadTexts(language: Language): Promise<void> {
  addTexts(language, await catalogs[language]());
}

/** Changes the language. Rejects and changes nothing if the texts can't be loaded. */
export async function switchWebLanguage(language: Language): Promise<void> {
  await loadTexts(language);
  await i18n.changeLanguage(language);
  persistWebLanguagePreference(language);
}
