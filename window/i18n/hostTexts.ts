import { HOST_TEXTS } from "../../contract";
import { i18n } from "./i18n";

/** Longer ones are output of some program. */
const LONGEST = 5000;

const patterns = Object.entries(HOST_TEXTS).map(([name, text]) => {
  const parts = text.split(/\{\{\w+\}\}/).map((part) => part.replace(/[.*+?^${}()|[\]\\]/g, "\\$&"));
  const values = [...text.matchAll(/\{\{(\w+)\}\}/g)].map(([, value]) => value);
  return { name, values, pattern: new RegExp(`^${parts.join("(.*?)")}$`, "s") };
});

/** A text of the host in the shown language, if it's one of those that it says to the user; else as it is. */
export const localizeHostText = (text: string): string => wordsOfHost(text) ?? text;

/** The same, but undefined for any other text. The values in it can be texts of the host too. */
export function wordsOfHost(text: string): string | undefined {
  if (text.length > LONGEST) return undefined;
  for (const { name, values, pattern } of patterns) {
    const found = pattern.exec(text);
    if (found)
      return i18n.t(
        `common:host.${name}` as "common:host.noAddress",
        Object.fromEntries(values.map((value, at) => [value, localizeHostText(found[at + 1])])),
      );
  }
  return undefined;
}
