import { ROOT_PANE_ID } from "../../../contract";
import { i18n } from "../../i18n";
import { DEFAULT_CHAT_TITLE } from "../titles/chatTitles";
import type { Tab, TabType } from "./types";

export const paneOf = ({ paneId }: Pick<Tab, "paneId">): string => paneId || ROOT_PANE_ID;

export const chatTabIds = (tabs: readonly Tab[]): Set<string> =>
  new Set(tabs.flatMap(({ id, type }) => (type === "chat" ? id : [])));

const randomBase36 = (): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(9)), (byte) => (byte % 36).toString(36)).join("");

/** An id with its time and nine random characters. */
export const timedId = (prefix: string): string => `${prefix}-${Date.now()}-${randomBase36()}`;

/** Stored titles stay as they are; what the user sees follows the language. */
export function getDisplayTabTitle(title: string, type: TabType): string {
  if (type === "routines") return i18n.t("common:tabs.routines");
  if (type === "graph") return i18n.t("common:tabs.projectGraph");
  return title === DEFAULT_CHAT_TITLE ? i18n.t("chat:review.defaultTabTitle") : title;
}

export const getTabsInPane = (tabs: readonly Tab[], paneId: string): Tab[] =>
  tabs.filter((tab) => paneOf(tab) === paneId);

/** The wanted tab when it is there, else the first. */
export const pickActiveTabId = (tabs: readonly Tab[], tabId: string | null | undefined): string | null =>
  (tabs.find(({ id }) => id === tabId) ?? tabs[0])?.id ?? null;

export const resolvePaneId = (paneId?: string | null, fallback?: string | null): string =>
  paneId || fallback || ROOT_PANE_ID;
