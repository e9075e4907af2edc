import { useTabStore } from "../../chat";
import { useChatId } from "../../transcript";
import { Composer } from "./Composer";

/** The area below a chat in which the user writes. An agent's own chat takes no messages. */
export function ChatInput() {
  const chatId = useChatId();
  const subagentTaskId = useTabStore(
    ({ tabs }) => tabs.find((tab) => tab.id === chatId || tab.chatId === chatId)?.subagentTaskId,
  );
  if (!chatId || subagentTaskId) return null;
  return <Composer key={chatId} chatId={chatId} />;
}
