import type { Namespaces } from "./resources";

type WithoutPluralForm<Name extends string> = Name extends
  | `${infer Base}_zero`
  | `${infer Base}_one`
  | `${infer Base}_other`
  ? Base
  : Name;

type KeysOf<Table, Path extends string> = {
  [Name in keyof Table & string]: Table[Name] extends string
    ? `${Path}${WithoutPluralForm<Name>}`
    : KeysOf<Table[Name], `${Path}${Name}.`>;
}[keyof Table & string];

/** A text's full key, such as "chat:input.attachFile". A key that isn't in the English tables doesn't compile. */
export type TextKey = {
  [Name in keyof Namespaces]: KeysOf<Namespaces[Name], `${Name}:`>;
}[keyof Namespaces];

/** Returns a text in the shown language, with its placeholders replaced by `values`. */
export interface Translate {
  (key: TextKey, values?: Record<string, unknown>): string;
  /** for a key that is built at run time and may have no text */
  (key: string, fallback: string): string;
}
