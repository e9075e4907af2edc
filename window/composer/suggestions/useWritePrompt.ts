import { useRef } from "react";
import { type PromptInput, promptInputStore } from "../../chat";
import { useChatId } from "../../transcript";

/**
 * Writes a prompt into the current chat's composer, below what the user has typed. The next prompt replaces it, unless
 * the user has changed the text meanwhile.
 */
export function useWritePrompt() {
  const chatId = useChatId();
  const last = useRef({ typed: "", text: "" });
  return (prompt: string, pendingShortcut: PromptInput["pendingShortcut"] = null): void => {
    const { openInput, writeText, setInput, requestFocus } = promptInputStore.getState();
    if (!chatId) return;
    const current = openInput(chatId).text;
    const typed = current === last.current.text ? last.current.typed : current;
    last.current = { typed, text: typed.trim() ? `${typed}\n${prompt}` : prompt };
    writeText(chatId, last.current.text);
    setInput(chatId, { pendingShortcut });
    requestFocus();
  };
}
