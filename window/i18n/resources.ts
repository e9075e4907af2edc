/*
 * Derives the shape of every table from the English files and loads the tables of the other
 * languages at run time. The imports are types only, so they bring no English text into the
 * running program.
 */
import type { UiLanguage } from "../../contract";
import type announcements from "./en/announcements.json";
import type apps from "./en/apps.json";
import type chat from "./en/chat.json";
import type common from "./en/common.json";
import type fileBrowser from "./en/fileBrowser.json";
import type routines from "./en/routines.json";
import type settings from "./en/settings.json";

export interface Namespaces {
  common: typeof common;
  chat: typeof chat;
  settings: typeof settings;
  fileBrowser: typeof fileBrowser;
  routines: typeof routines;
  announcements: typeof announcements;
  apps: typeof apps;
}

const OTHER_TABLES = import.meta.glob<object>(["./*/*.json", "!./en/*"], { import: "default" });

/** Loads the tables of one language other than English, with their namespaces. */
export const loadTables = (language: UiLanguage): Promise<[namespace: string, table: object][]> =>
  Promise.all(
    Object.entries(OTHER_TABLES).flatMap(([path, load]) => {
      // For "./de/chat.json" the parts are ".", "de" and "chat"; the leading dot is skipped.
      const [, folder, namespace] = path.replace(/\.json$/, "").split("/");
      return folder === language ? [load().then((table): [string, object] => [namespace, table])] : [];
    }),
  );
