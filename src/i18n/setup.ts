import i18n from 'i18next';
import { initReactI18next } from 'react-i18next';
import { getItem, setItem } from '@/platform/keyValue';
import { en } from './en';
import { zh } from './zh';

const storageKey = 'lang';

// Everything is in the bundle, so the catalog is ready when this call returns.
i18n.use(initReactI18next).init({
  resources: { zh: { translation: zh }, en: { translation: en } },
  lng: 'zh',
  fallbackLng: 'zh',
  // The catalogs are flat: a dot or a colon belongs to the key.
  keySeparator: false,
  nsSeparator: false,
  interpolation: { escapeValue: false },
  returnEmptyString: true,
  initAsync: false,
});

/** Settles when the stored language is shown; until then texts are Chinese. */
export const languageRestored: Promise<void> = getItem(storageKey)
  .then(async (stored) => {
    if (stored && stored !== i18n.language) await i18n.changeLanguage(stored);
  })
  .catch(() => {});

export async function persistLang(language: string): Promise<void> {
  await setItem(storageKey, language).catch(() => {});
}

export { i18n };
