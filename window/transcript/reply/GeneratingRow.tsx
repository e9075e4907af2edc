import type { ReactNode } from "react";
import { useTranslation } from "../../i18n";
import { useChatField } from "../chatContext/chatSelectors";
import { AnimatedEllipsis } from "../status/AnimatedEllipsis";
import { formatRateLimitNotice, transientRetryText } from "../status/waits";
import styles from "./GeneratingRow.module.css";
import { useReply } from "./replyContext";

interface GeneratingRowProps {
  /** the reply is running, but nothing new has arrived for a while */
  isWorking: boolean;
  /** a row above already shows that the agent is thinking */
  isThinkingShown: boolean;
}

/** Shows that the agent is still at work, and what it's waiting for. */
export function GeneratingRow({ isWorking, isThinkingShown }: GeneratingRowProps) {
  const { t } = useTranslation();
  const { chatId, isLatest, isLive } = useReply();
  const isCompacting = useChatField(chatId, "contextCompacting") && isLive;
  const pendingTurn = useChatField(chatId, "pendingUserTurn");
  const rateLimitWait = useChatField(chatId, "rateLimitWait");
  const retryWait = useChatField(chatId, "transientRetryWait");
  const isWaiting = isLive && Boolean(rateLimitWait || retryWait);
  if (!isLatest || pendingTurn) return null;
  if (!isCompacting && !isWaiting && !(isWorking && !isThinkingShown)) return null;

  const withDots = (text: string): ReactNode => (
    <>
      {text}
      <AnimatedEllipsis />
    </>
  );
  const text = (): ReactNode => {
    if (isCompacting) return withDots(t("chat:generating.compacting"));
    if (rateLimitWait) return formatRateLimitNotice(rateLimitWait);
    return withDots(retryWait ? transientRetryText(retryWait) : t("chat:generating.working"));
  };
  return (
    <div role="status" className={styles.row}>
      {text()}
    </div>
  );
}
