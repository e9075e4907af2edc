import { memo, useContext, useEffect, useRef, useState } from "react";
import { ChatMessageRow } from "./ChatMessageRow";
import styles from "./ChatMessageRow.module.css";
import { rowHeight } from "./rowHeights";
import { RowObserverContext } from "./rowObserver";
import { awaitRowRequest } from "./rowRequests";
import { WaitingText } from "./WaitingText";

interface MessageGroupProps {
  chatId: string;
  ids: readonly string[];
  /** rows that are drawn with the list */
  firstRows: ReadonlySet<string>;
  /** here new messages come, which are drawn at once */
  isLast: boolean;
}

/** How many rows a new turn adds: a message and the reply to it. */
const NEW_ROWS = 2;

/**
 * Some messages on end. However long the chat is, its list holds few elements: the rows of a group are made
 * when it comes near, and the browser passes over groups that are out of sight.
 */
export const MessageGroup = memo(
  ({ chatId, ids, firstRows, isLast }: MessageGroupProps) => {
    const [isOpen, setOpen] = useState(() => isLast || ids.some((id) => firstRows.has(id)));
    const [requested, setRequested] = useState<string>();
    const group = useRef<HTMLDivElement>(null);
    const observer = useContext(RowObserverContext);

    useEffect(() => {
      if (isOpen || !observer || !group.current) return;
      return observer.awaitNear(group.current, () => setOpen(true));
    }, [isOpen, observer]);
    useEffect(() => {
      if (isOpen) return;
      const stops = ids.map((id) =>
        awaitRowRequest(id, () => {
          setRequested(id);
          setOpen(true);
        }),
      );
      return () => {
        for (const stop of stops) stop();
      };
    }, [isOpen, ids]);

    const height = ids.reduce((sum, id) => sum + rowHeight(chatId, id), 0);
    return (
      <div
        ref={group}
        className={styles.group}
        style={isOpen ? { containIntrinsicSize: `auto ${height}px` } : { height }}
      >
        {!isOpen && <WaitingText chatId={chatId} ids={ids} />}
        {isOpen &&
          ids.map((id, index) => (
            <ChatMessageRow
              key={id}
              chatId={chatId}
              messageId={id}
              startsDrawn={
                firstRows.has(id) || id === requested || (isLast && index >= ids.length - NEW_ROWS)
              }
            />
          ))}
      </div>
    );
  },
  (before, after) =>
    before.chatId === after.chatId &&
    before.ids.length === after.ids.length &&
    before.ids.every((id, index) => id === after.ids[index]),
);
