/*
 * Maps each picture's name to one image per language. Every path is written out in full, because
 * the bundler resolves `require` at build time and can't follow a computed path.
 */
import type { Language } from '@/model/text/language';

/** To renew these pictures, run `npm run screenshots`. */
export const pictures = {
  desktop: {
    zh: require('./pictures/desktop.zh.webp'),
    en: require('./pictures/desktop.en.webp'),
  },
  machines: {
    zh: require('./pictures/machines.zh.webp'),
    en: require('./pictures/machines.en.webp'),
  },
  conversation: {
    zh: require('./pictures/conversation.zh.webp'),
    en: require('./pictures/conversation.en.webp'),
  },
  files: {
    zh: require('./pictures/files.zh.webp'),
    en: require('./pictures/files.en.webp'),
  },
} satisfies Record<string, Record<Language, number>>;

/**
 * Stays a union of the exact names, because `satisfies` checks the table for missing languages
 * without widening its keys.
 */
export type PictureName = keyof typeof pictures;
