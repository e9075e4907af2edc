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

/** A language without a table here, or a table without a text, shows the English text. */
export const translationResources: Partial<Record<UiLanguage, Partial<Namespaces>>> & { en: Namespaces } = {
  en,
};
