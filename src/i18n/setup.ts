import i18n from 'i18next';
import { initReactI18next } from 'react-i18next';
import { LANGUAGES, type Language } from '@/model/text/language';
import { setOkLabel } from '@/platform/dialogs/drawnDialogs';
import { declareLanguage } from '@/platform/pageHead';

i18n.on('languageChanged', declareLanguage);

/**
 * Starts without texts. `catalogs.ts` adds the texts of all languages. A guest's browser adds only the
 * language that it shows.
 */
i18n.use(initReactI18next).init({
  resources: {},
  lng: 'zh',
  fallbackLng: 'zh',
  // The texts are not nested: a dot or a colon is part of the key.
  keySeparator: false,
  nsSeparator: false,
  interpolation: { escapeValue: false },
  returnEmptyString: true,
  initAsync: false,
});

setOkLabel(() => i18n.t('ok'));

type Texts = Record<string, string>;

export const addTexts = (language: Language, texts: Texts) =>
  i18n.addResourceBundle(language, 'translation', texts);

export function addAllTexts(texts: Record<Language, Texts>): void {
  for (const language of LANGUAGES) addTexts(language, texts[language]);
}

export { i18n };
