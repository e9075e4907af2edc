import { activateSessionInStores, chatStore, type Tab, useTabStore, wasSentInto } from "../../chat";
import { pathOfFileUrl } from "../../core";
import { deliverUserMessage } from "../../engine";
import { useTranslation } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";
import type { LoadError } from "../tab/pageLoad";
import { BrowserLandingPage } from "./BrowserLandingPage";
import { buildLandingPills } from "./pills";

interface TabLandingProps {
  tab: Tab;
  error: LoadError | null;
  /** the chat beside the page, which receives the prompts; without it, none are offered */
  chatId?: string;
  onRetry: () => void;
}

/** The landing page of a tab. A click on a prompt sends it at once and leaves the chat's draft alone. */
export function TabLanding({ tab, error, chatId, onRetry }: TabLandingProps) {
  const { t } = useTranslation();
  const openUrls = useTabStore(({ tabs }) =>
    tabs.flatMap(({ id, type, url }) => (type === "browser" && id !== tab.id && url ? [url] : [])),
  );
  const send = (promptText: string) => {
    if (!chatId) return;
    activateSessionInStores(chatId);
    const id = crypto.randomUUID();
    deliverUserMessage(chatId, promptText, id).catch(() => {
      // Once the message is in the chat, the chat itself shows what went wrong.
      if (!wasSentInto(chatStore.getState()._messagesBySession.get(chatId) ?? [], id))
        useNotificationQueueStore.getState().showTransientError(t("chat:errors.notSent"));
    });
  };
  // The tips and prompts are about websites.
  const isFile = pathOfFileUrl(tab.url ?? "") !== undefined;
  const pills = chatId && !isFile ? buildLandingPills({ error, failedUrl: tab.url ?? "", openUrls }, t) : [];
  return (
    <BrowserLandingPage
      error={error}
      hasTips={!isFile}
      pills={pills}
      onRetry={onRetry}
      onPromptPillClick={send}
    />
  );
}
