import i18n from 'i18next';
import { initReactI18next } from 'react-i18next';
import { setOkLabel } from '@/platform/dialogs/drawnDialogs';
import { declareLanguage } from '@/platform/pageHead';

i18n.on('languageChanged', declareLanguage);

/**
 * Starts without texts. `catalogs.ts` adds the texts of both languages. A guest's browser adds only the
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

export const addTexts = (language: 'zh' | 'en', texts: Record<string, string>) =>
  i18n.addResourceBundle(language, 'translation', texts);

export { i18n };
