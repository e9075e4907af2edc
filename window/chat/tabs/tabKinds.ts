import { ROOT_PANE_ID } from "../../../contract";
import { i18n, type TextKey } from "../../i18n";
import { DEFAULT_CHAT_TITLE } from "../titles/chatTitles";
import type { SingletonTabType, Tab, TabType } from "./types";

export const paneOf = ({ paneId }: Pick<Tab, "paneId">): string => paneId || ROOT_PANE_ID;

export const chatTabIds = (tabs: readonly Tab[]): Set<string> =>
  new Set(tabs.flatMap(({ id, type }) => (type === "chat" ? id : [])));

const randomBase36 = (): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(9)), (byte) => (byte % 36).toString(36)).join("");

/** An id with the current time and nine random characters. */
export const timedId = (prefix: string): string => `${prefix}-${Date.now()}-${randomBase36()}`;

const SINGLETON_TITLES: Record<SingletonTabType, TextKey> = {
  routines: "common:tabs.routines",
  graph: "common:tabs.projectGraph",
  apps: "common:tabs.apps",
  sourceControl: "common:tabs.sourceControl",
};

export const singletonTitle = (type: SingletonTabType): string => i18n.t(SINGLETON_TITLES[type]);

export const reviewTabId = (chatId: string): string => `review:${chatId}`;
export const reviewTabTitle = (title: string): string => i18n.t("chat:tabStore.reviewTabTitle", { title });

/** Translates standard titles into the current language. Stored titles don't change. */
export function getDisplayTabTitle(title: string, type: TabType): string {
  if (type in SINGLETON_TITLES) return singletonTitle(type as SingletonTabType);
  if (type === "review") {
    // A review's title is stored as a word, a colon and the chat's title, in every language.
    const chatTitle = title.replace(/^[^:]*:\s*/, "");
    return reviewTabTitle(getDisplayTabTitle(chatTitle, "chat"));
  }
  return title === DEFAULT_CHAT_TITLE ? i18n.t("chat:review.defaultTabTitle") : title;
}

export const getTabsInPane = (tabs: readonly Tab[], paneId: string): Tab[] =>
  tabs.filter((tab) => paneOf(tab) === paneId);

export const resolvePaneId = (paneId?: string | null, fallback?: string | null): string =>
  paneId || fallback || ROOT_PANE_ID;
