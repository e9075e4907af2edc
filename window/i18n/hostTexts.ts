import { HOST_TEXTS } from "../../contract";
import { i18n } from "./i18n";

/** Longer texts aren't messages for the user but output of programs. */
const LONGEST = 5000;

const patterns = Object.entries(HOST_TEXTS).map(([name, text]) => {
  const parts = text.split(/\{\{\w+\}\}/).map((part) => part.replace(/[.*+?^${}()|[\]\\]/g, "\\$&"));
  const values = [...text.matchAll(/\{\{(\w+)\}\}/g)].map(([, value]) => value);
  return { name, values, pattern: new RegExp(`^${parts.join("(.*?)")}$`, "s") };
});

/** Translates a text of the host into the shown language. Unknown texts are returned unchanged. */
export const localizeHostText = (text: string): string => wordsOfHost(text) ?? text;

/** Like `localizeHostText`, but returns undefined for unknown texts. Values within the text are translated too. */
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
