import type { WebLanguage } from '@/i18n/webLanguage';

interface PolicySection {
  title: string;
  /** A text is a paragraph, a list of texts its bulleted items. */
  body: (string | string[])[];
}

/** A deployment puts its own policy in this file's place. */
export const privacyPolicy: Record<WebLanguage, PolicySection[]> = { zh: [], en: [] };
