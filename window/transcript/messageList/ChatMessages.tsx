import type { AssistantMessageData } from "../../../contract";
import { getUserMessageText, isUserMessage, useChatStore } from "../../chat";
import { useShownChatId } from "../chatContext/chatId";
import styles from "./ChatMessages.module.css";

/** The messages of the enclosing chat. */
export function ChatMessages() {
  const chatId = useShownChatId() ?? "";
  const ids = useChatStore((state) => state.getVisibleMessageIds(chatId));
  return (
    <div className={styles.list}>
      {ids.map((id) => (
        <ChatMessageRow key={id} chatId={chatId} messageId={id} />
      ))}
    </div>
  );
}

function ChatMessageRow({ chatId, messageId }: { chatId: string; messageId: string }) {
  const message = useChatStore((state) => state.getMessage(chatId, messageId));
  if (!message) return null;
  if (isUserMessage(message)) return <p className={styles.user}>{getUserMessageText(message)}</p>;
  const { responseContent = [] } = message.messageData as AssistantMessageData;
  return (
    <div className={styles.reply}>
      {responseContent.map((item) => (item.type === "raw_text" ? item.content : ""))}
    </div>
  );
}
