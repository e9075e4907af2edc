import { type PromptInput, promptInputStore } from "../../chat";
import { useChatId } from "../../transcript";

/** Writes a prompt into the enclosing chat's composer, for the user to change and send. */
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
