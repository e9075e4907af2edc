/*
 * Lists the queued messages as numbered rows, with buttons to send one now or remove it. Both
 * buttons of a row go through the same `useRowAction`, so they block each other while either runs
 * and share one failure text. A row doesn't remove itself; it goes when its message leaves the
 * `queue` prop.
 */
import { useRef, useState } from "react";
import type { QueuedMessage } from "../../../contract";
import { withMentionLabels } from "../../chat";
import { sendQueuedNow, withdrawQueuedMessage } from "../../context";
import { useTranslation } from "../../i18n";
import { ArrowUpIcon, Badge, CloseIcon, ErrorText, IconButton } from "../../kit";
import styles from "./Dock.module.css";
import { DockPanel } from "./DockPanel";

interface DockQueuePanelProps {
  chatId: string;
  queue: readonly QueuedMessage[];
  /**
   * Must be an element of `queue` itself, since the rows compare by identity; a copy would leave
   * the badge out.
   */
  nextMessage: QueuedMessage | undefined;
  panelId: string;
  labelledBy: string;
}

export const DockQueuePanel = ({ chatId, queue, nextMessage, panelId, labelledBy }: DockQueuePanelProps) => (
  <DockPanel id={panelId} labelledBy={labelledBy}>
    {queue.map((message, index) => (
      <QueuedMessageRow
        key={message.queueId}
        chatId={chatId}
        message={message}
        position={index + 1}
        isNext={message === nextMessage}
      />
    ))}
  </DockPanel>
);

interface QueuedMessageRowProps {
  chatId: string;
  message: QueuedMessage;
  position: number;
  isNext: boolean;
}

function QueuedMessageRow({ chatId, message, position, isNext }: QueuedMessageRowProps) {
  const { t } = useTranslation();
  const { queueId, status, isEntering } = message;
  const prompt = withMentionLabels(message.prompt);
  // Only a message that's still "queued" can be acted on; for any other status `run` does nothing.
  const { isPending, hasFailed, run } = useRowAction(status === "queued");
  return (
    <li className={styles.row}>
      <span className={styles.count}>{position}</span>
      <span className={styles.text} title={prompt}>
        {prompt}
      </span>
      {status === "sending" || isEntering ? (
        <span className={styles.meta}>{t("chat:queue.sending")}</span>
      ) : (
        isNext && <Badge tone="accent">{t("chat:dock.next")}</Badge>
      )}
      {status !== "sending" && (
        <IconButton
          icon={ArrowUpIcon}
          iconSize={14}
          label={t("chat:queue.sendNow")}
          tooltip={{ direction: "top", content: t("chat:queue.sendNowTitle") }}
          disabled={isPending}
          data-single-click
          onClick={() => run(() => sendQueuedNow(chatId, [queueId]))}
        />
      )}
      <IconButton
        icon={CloseIcon}
        iconSize={14}
        className={styles.danger}
        label={t("chat:queue.removeFromQueue")}
        tooltip={{ direction: "top" }}
        disabled={isPending || status === "sending"}
        onClick={() => run(() => withdrawQueuedMessage(chatId, queueId))}
      />
      {hasFailed && <ErrorText className={styles.failure}>{t("chat:queue.actionFailed")}</ErrorText>}
    </li>
  );
}

/** Runs one action of a row at a time. `run` returns whether it worked. */
function useRowAction(isPossible: boolean) {
  const [state, setState] = useState({ isPending: false, hasFailed: false });
  // A ref changes at once, whereas `isPending` disables the buttons only after the next render.
  // Two clicks before that would otherwise start two actions.
  const isRunning = useRef(false);
  const run = async (action: () => Promise<boolean>) => {
    if (!isPossible || isRunning.current) return;
    isRunning.current = true;
    // Starting again clears the failure text of the last try.
    setState({ isPending: true, hasFailed: false });
    // A rejection becomes `false`, so it looks the same as an action that returned `false`, and
    // the lines below still free the row.
    const hasWorked = await action().catch(() => false);
    isRunning.current = false;
    setState({ isPending: false, hasFailed: !hasWorked });
  };
  return { ...state, run: (action: () => Promise<boolean>) => void run(action) };
}
