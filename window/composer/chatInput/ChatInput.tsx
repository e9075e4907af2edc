import { useTabStore } from "../../chat";
import { SubagentTabBanner, useChatId } from "../../transcript";
import { Composer } from "./Composer";

/** The input area below a chat. In an agent's own chat, a banner replaces it. */
export function ChatInput() {
  const chatId = useChatId();
  const subagentTaskId = useTabStore(
    ({ tabs }) => tabs.find((tab) => tab.id === chatId || tab.chatId === chatId)?.subagentTaskId,
  );
  if (subagentTaskId) return <SubagentTabBanner subagentTaskId={subagentTaskId} />;
  return chatId && <Composer key={chatId} chatId={chatId} />;
}
