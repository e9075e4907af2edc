import { useEffect } from "react";
import { chatStore } from "../../chat";

/** Tells the window of each chat that stops generating. Every pane does, so listeners hear it more than once. */
export function useCompletionNotice(): void {
  useEffect(
    () =>
      chatStore.getState().subscribeToGeneratingChanges((chatId, wasGenerating, isGenerating) => {
        if (wasGenerating && !isGenerating)
          window.dispatchEvent(new CustomEvent("CHAT_RESPONSE_RECEIVED", { detail: { chatId } }));
      }),
    [],
  );
}
