import type { Language } from '@/model/text/language';

interface PolicySection {
  title: string;
  /** A text is a paragraph. A list of texts is a bulleted list. */
  body: (string | string[])[];
}

/** Empty here: each deployment replaces this file by its own policy. */
export const privacyPolicy: Record<Language, PolicySection[]> = { zh: [], en: [] };
