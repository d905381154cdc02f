import type { Language } from '@/model/text/language';
import type { en } from './en';
import type { zh } from './zh';

/** If a language is missing in `Texts`, the compiler reports it. */
type ForEachLanguage<Texts extends Record<Language, object>> = Texts;

type Catalogs = ForEachLanguage<{ zh: typeof zh; en: typeof en }>;

/**
 * Reduces the type of a text to its placeholders. Without the wording in the types, the compiler stays fast
 * with 3,000 texts, and `t` returns a plain `string`.
 */
type Form<Text, Marks extends string = ''> = Text extends `${string}{{${infer Name}}}${infer Rest}`
  ? Form<Rest, `${Marks}{{${Name}}}`>
  : Marks extends ''
    ? string
    : Marks;

/**
 * Contains only keys that exist in all languages, so that an English screen never shows a Chinese text.
 */
type Forms = { [Key in keyof Catalogs[keyof Catalogs]]: Form<Catalogs['zh'][Key]> };

/** Every key that can be passed to `t`. */
type MessageKey = keyof Forms;

declare module 'i18next' {
  interface CustomTypeOptions {
    resources: { translation: Forms };
    keySeparator: false;
    nsSeparator: false;
    strictKeyChecks: true;
    returnEmptyString: true;
  }
}

/** Keys of texts without placeholders. Use this type for a table that has a text for each value. */
export type PlainMessageKey = {
  [Key in MessageKey]: string extends Forms[Key] ? Key : never;
}[MessageKey];
