import type { UiLanguage } from "../../contract";
import announcements from "./en/announcements.json";
import apps from "./en/apps.json";
import chat from "./en/chat.json";
import common from "./en/common.json";
import fileBrowser from "./en/fileBrowser.json";
import routines from "./en/routines.json";
import settings from "./en/settings.json";

const en = { common, chat, settings, fileBrowser, routines, announcements, apps };

export type Namespaces = typeof en;

type Table = { [name: string]: string | Table };

/** In place, and only where a text changes: writing thousands of rows anew would hold up each start. */
function mendTexts(table: Table, mend: (text: string) => string): void {
  for (const name in table) {
    const row = table[name];
    if (typeof row !== "string") {
      mendTexts(row, mend);
      continue;
    }
    const mended = mend(row);
    if (mended !== row) table[name] = mended;
  }
}

/**
 * Puts in the names that texts take from other rows, as in "$t(settings:title)". Done while no value is in a text
 * yet: what a view fills in later, such as a model's name, is never read as such a row.
 */
function withNames<Tables extends Table>(tables: Tables): Tables {
  const rowAt = (key: string) =>
    key.split(/[:.]/).reduce<Table | string | undefined>((table, name) => (table as Table)?.[name], tables);
  mendTexts(tables, (text) => text.replace(/\$t\((.+?)\)/g, (_, key) => String(rowAt(key) ?? key)));
  return tables;
}

/** English is always there: it shows wherever another language lacks a text. */
export const translationResources = { en: withNames(en) };

const OTHER_TABLES = import.meta.glob<Table>(["./*/*.json", "!./en/*"], { import: "default" });

/** French sets a space before these marks and inside its quotation marks, and no line may begin or end there. */
const boundMarks = (text: string): string => text.replace(/ (?=[:;?!»])|(?<=«) /g, "\u00a0");

/** The tables of another language by their namespaces. A window pays only for the one that it shows. */
export async function loadTables(language: UiLanguage): Promise<Table> {
  const tables = await Promise.all(
    Object.entries(OTHER_TABLES).flatMap(([path, load]) => {
      const [, folder, namespace] = path.replace(/\.json$/, "").split("/");
      return folder === language ? [load().then((table) => [namespace, table] as const)] : [];
    }),
  );
  const named = withNames(Object.fromEntries(tables));
  if (language === "fr") mendTexts(named, boundMarks);
  return named;
}
