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

/** English is always there: it shows wherever another language lacks a text. */
export const translationResources = { en };

const OTHER_TABLES = import.meta.glob<object>(["./*/*.json", "!./en/*"], { import: "default" });

/** French sets a space before these marks and inside its quotation marks, and no line may begin or end there. */
const withBoundMarks = (table: object): object =>
  JSON.parse(JSON.stringify(table).replace(/ (?=[:;?!»])|(?<=«) /g, "\u00a0"));

/** The tables of another language by their namespaces. A window pays only for the one that it shows. */
export const loadTables = (language: UiLanguage): Promise<[namespace: string, table: object][]> =>
  Promise.all(
    Object.entries(OTHER_TABLES).flatMap(([path, load]) => {
      const [, folder, namespace] = path.replace(/\.json$/, "").split("/");
      const prepare = language === "fr" ? withBoundMarks : (table: object) => table;
      return folder === language
        ? [load().then((table): [string, object] => [namespace, prepare(table)])]
        : [];
    }),
  );
