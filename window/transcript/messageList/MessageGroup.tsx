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
  /** the rows that are drawn together with the list */
  firstRows: ReadonlySet<string>;
  /** the last group, where new messages appear and are drawn at once */
  isLast: boolean;
}

/** A new turn adds two rows: a message and its reply. */
const NEW_ROWS = 2;

/**
 * Some neighbouring messages. Groups keep the list of a long chat small: the rows of a group are created when
 * it comes near the view, and the browser skips groups that are out of view.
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
