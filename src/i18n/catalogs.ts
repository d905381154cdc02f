import { nextLanguage } from '@/model/text/language';
import { createPreference } from '@/storage/documents/preference';
import { app as english } from './en/app';
import { addAllTexts, i18n } from './setup';
import { app as chinese } from './zh/app';

const chosenLanguage = createPreference('lang', (stored) => stored ?? '');

// The bundle contains all texts in all languages, so no screen has to wait for its texts.
addAllTexts({ zh: chinese, en: english });

export async function restoreLanguage(): Promise<void> {
  const stored = await chosenLanguage.load();
  if (stored && stored !== i18n.language) await i18n.changeLanguage(stored);
}

/** Resolves when the stored language is active. Until then, all texts are Chinese. */
export const languageRestored = restoreLanguage();

export const persistLang = chosenLanguage.choose;

export { i18n };

export async function toggleLanguage(): Promise<void> {
  const language = nextLanguage(i18n.language);
  await i18n.changeLanguage(language);
  await persistLang(language);
}
