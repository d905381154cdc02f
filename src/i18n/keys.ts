import type { en } from './en';
import type { zh } from './zh';

type Catalog = typeof zh;

/**
 * What a text asks of its caller: its placeholders and nothing else. With the wording kept out, `t`
 * returns a plain string, and 3,000 texts cost the compiler next to nothing.
 */
type Form<Text, Marks extends string = ''> = Text extends `${string}{{${infer Name}}}${infer Rest}`
  ? Form<Rest, `${Marks}{{${Name}}}`>
  : Marks extends ''
    ? string
    : Marks;

/** Only what both languages say, so that no English screen falls back to Chinese. */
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

/** Keys whose text stands alone; a table from a value to its text holds these. */
export type PlainMessageKey = {
  [Key in MessageKey]: string extends Forms[Key] ? Key : never;
}[MessageKey];
