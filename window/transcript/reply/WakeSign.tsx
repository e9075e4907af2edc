/*
 * Looks up the message that a reply answers and, if that is a hidden user message, reads the task
 * types from its text to choose a translated notice. Otherwise it draws nothing.
 */
import { isUserMessage, useChatStore } from "../../chat";
import { useTranslation } from "../../i18n";
import styles from "./AssistantMessage.module.css";

const KNOWN = ["process_completed", "agent_completed", "plan_completed", "agent_needs_input"] as const;

/** Explains a reply that the user didn't ask for: a background task has woken the agent. */
export function WakeSign({ chatId, messageId }: { chatId: string; messageId: string }) {
  const { t } = useTranslation();
  const news = useChatStore((state) => {
    const asked = state.getMessage(chatId, state.getMessage(chatId, messageId)?.parent_id ?? "");
    if (!asked || !isUserMessage(asked) || !asked.messageData.isHidden) return "";
    const types = state.getUserMessageText(asked).matchAll(/^ {2}<type>(\w+)<\/type>$/gm);
    return [...new Set([...types].map(([, type]) => type))].join();
  });
  if (!news) return null;
  // Two different types arrive joined, such as "process_completed,plan_completed", and match no
  // entry, so "several" is used. A single type that isn't listed ends there too.
  const only = KNOWN.find((type) => type === news) ?? "several";
  return <div className={styles.wakeSign}>{t(`chat:backgroundTasks.woken.${only}`)}</div>;
}
