/*
 * Draws a status row with a spinner and moving dots for a chat whose reply hasn't appeared yet.
 */
import { useTranslation } from "../../i18n";
import { Spinner } from "../../kit";
import { useChatField } from "../chatContext/chatSelectors";
import { AnimatedEllipsis } from "./AnimatedEllipsis";
import styles from "./TurnStatus.module.css";

/** Shown after a turn has begun, until its reply appears. */
export function PendingTurnIndicator({ chatId }: { chatId: string }) {
  const { t } = useTranslation();
  // Only the wording depends on this: while the context is being compacted, the row says so
  // instead of naming general processing.
  const isCompacting = useChatField(chatId, "contextCompacting");
  return (
    <div
      role="status"
      className={styles.header}
      data-active
      data-component="PendingTurnIndicator"
      data-session-id={chatId}
    >
      <Spinner size={13} />
      <span>
        {t(isCompacting ? "chat:generating.compacting" : "chat:processing.processing")}
        <AnimatedEllipsis />
      </span>
    </div>
  );
}
