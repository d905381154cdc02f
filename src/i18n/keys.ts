import type { en } from './en';
import type { zh } from './zh';

type Catalog = typeof zh;

/**
 * The type of a text: its placeholders without the wording. So `t` returns a plain string, and the
 * compiler stays fast with 3,000 texts.
 */
type Form<Text, Marks extends string = ''> = Text extends `${string}{{${infer Name}}}${infer Rest}`
  ? Form<Rest, `${Marks}{{${Name}}}`>
  : Marks extends ''
    ? string
    : Marks;

/** Only keys that both languages have, so that no English screen shows Chinese. */
type Forms = { [Key in keyof Catalog & keyof typeof en]: Form<Catalog[Key]> };

/** Every key a screen can ask for. */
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

/** Keys whose text has no placeholders. Tables from a value to its text use these. */
export type PlainMessageKey = {
  [Key in MessageKey]: string extends Forms[Key] ? Key : never;
}[MessageKey];
