import {
  memo,
  startTransition,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { chatStore } from "../../chat";
import { AssistantMessage } from "../reply/AssistantMessage";
import { UserMessage } from "../userMessage/UserMessage";
import styles from "./ChatMessageRow.module.css";
import { noteRowHeight, rowHeight } from "./rowHeights";
import { RowObserverContext } from "./rowObserver";
import { awaitRowRequest } from "./rowRequests";
import { WaitingText } from "./WaitingText";

interface ChatMessageRowProps {
  chatId: string;
  messageId: string;
  /** the message is drawn together with the list; other messages are drawn when they come near the view */
  startsDrawn: boolean;
}

/** One message of the list. Once drawn it stays drawn, so that opened parts stay open. */
export const ChatMessageRow = memo(
  ({ chatId, messageId, startsDrawn }: ChatMessageRowProps) => {
    const [isUser] = useState(() => chatStore.getState().getMessage(chatId, messageId)?.isUser ?? false);
    const [isDrawn, setDrawn] = useState(startsDrawn);
    const ids = useMemo(() => [messageId], [messageId]);
    const row = useRef<HTMLDivElement>(null);
    const observer = useContext(RowObserverContext);

    useEffect(() => {
      if (isDrawn || !observer || !row.current) return;
      // Rows are drawn in a transition, so that scrolling and typing aren't interrupted.
      return observer.awaitNear(row.current, () => startTransition(() => setDrawn(true)));
    }, [isDrawn, observer]);
    useEffect(
      () => (isDrawn ? undefined : awaitRowRequest(messageId, () => setDrawn(true))),
      [isDrawn, messageId],
    );
    useLayoutEffect(() => {
      if (!isDrawn || !observer || !row.current) return;
      return observer.measure(row.current, (height) => noteRowHeight(chatId, messageId, height));
    }, [isDrawn, observer, chatId, messageId]);

    const Message = isUser ? UserMessage : AssistantMessage;
    return (
      <div
        ref={row}
        className={isUser ? styles.user : styles.assistant}
        data-message-row={messageId}
        data-message-id={messageId}
        style={isDrawn ? undefined : { height: rowHeight(chatId, messageId) }}
      >
        {isDrawn ? (
          <Message chatId={chatId} messageId={messageId} />
        ) : (
          <WaitingText chatId={chatId} ids={ids} />
        )}
      </div>
    );
  },
  (before, after) => before.chatId === after.chatId && before.messageId === after.messageId,
);
