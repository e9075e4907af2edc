import { type PromptInput, promptInputStore } from "../../chat";
import { useChatId } from "../../transcript";

/** Writes a prompt into the current chat's composer, where the user can edit and send it. */
export function useWritePrompt() {
  const chatId = useChatId();
  return (text: string, pendingShortcut: PromptInput["pendingShortcut"] = null): void => {
    const { writeText, setInput, requestFocus } = promptInputStore.getState();
    if (!chatId) return;
    writeText(chatId, text);
    setInput(chatId, { pendingShortcut });
    requestFocus();
  };
}
