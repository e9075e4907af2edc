import { useTabStore } from "../../chat";
import { SubagentTabBanner, useChatId } from "../../transcript";
import { Composer } from "./Composer";

/** The area below a chat in which the user writes. An agent's own chat takes no messages. */
export function ChatInput() {
  const chatId = useChatId();
  const subagentTaskId = useTabStore(
    ({ tabs }) => tabs.find((tab) => tab.id === chatId || tab.chatId === chatId)?.subagentTaskId,
  );
  if (subagentTaskId) return <SubagentTabBanner subagentTaskId={subagentTaskId} />;
  return chatId && <Composer key={chatId} chatId={chatId} />;
}
