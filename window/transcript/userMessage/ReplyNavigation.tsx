/*
 * Shows which of a message's replies is selected and lets the user step to the previous or next
 * one. It keeps no selection of its own: a click asks the chat store to change the branch, and the
 * new position comes back through selectedId.
 */
import { chatStore } from "../../chat";
import { useTranslation } from "../../i18n";
import { ChevronLeftIcon, ChevronRightIcon, IconButton } from "../../kit";
import type { KnownReply } from "./shownReply";
import styles from "./UserMessage.module.css";

interface ReplyNavigationProps {
  chatId: string;
  messageId: string;
  replies: readonly KnownReply[];
  selectedId?: string;
}

/** Switches between the replies to the same message. */
export function ReplyNavigation({ chatId, messageId, replies, selectedId }: ReplyNavigationProps) {
  const { t } = useTranslation();
  // Without a selection the last reply counts as shown, so three replies read 3/3. An id that
  // isn't in the list gives -1, which is raised to 0 below and reads as 1/3.
  const position = selectedId ? replies.findIndex(({ id }) => id === selectedId) : replies.length - 1;
  const go = (direction: "prev" | "next") => () =>
    void chatStore.getState().cycleBranch(chatId, messageId, direction);
  return (
    <span className={styles.navigation}>
      <IconButton
        icon={ChevronLeftIcon}
        iconSize={14}
        label={t("chat:message.previousResponse")}
        onClick={go("prev")}
      />
      <span>
        {Math.max(0, position) + 1}/{replies.length}
      </span>
      <IconButton
        icon={ChevronRightIcon}
        iconSize={14}
        label={t("chat:message.nextResponse")}
        onClick={go("next")}
      />
    </span>
  );
}
