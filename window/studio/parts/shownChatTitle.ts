import { isDefaultChatTitle } from "../../chat";
import { i18n } from "../../i18n";

/** In the studio a chat is called new until it has a title of its own. */
export const shownChatTitle = (title: string): string =>
  isDefaultChatTitle(title) ? i18n.t("common:studio.actions.newChat") : title;
