import { useSyncExternalStore } from "react";

/** The window event that shows all text of a chat at once. Stopping a reply raises it. */
export const REVEAL_SKIP_EVENT = "vantre-reveal-skip";

/** the texts that are still being revealed */
const texts = new Set<{ chatId: string | null }>();
const listeners = new Set<() => void>();
const tell = () => {
  for (const listener of [...listeners]) listener();
};

/** Knows which chats still reveal text. */
export const streamingRevealTracker = {
  /** Returns the function to call when the text is revealed. */
  begin(chatId: string | null): () => void {
    const text = { chatId };
    texts.add(text);
    tell();
    return () => {
      texts.delete(text);
      tell();
    };
  },
  subscribe(listener: () => void): () => void {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  },
  isRevealing: (chatId: string): boolean => [...texts].some((text) => text.chatId === chatId),
};

export const useIsRevealing = (chatId: string): boolean =>
  useSyncExternalStore(streamingRevealTracker.subscribe, () => streamingRevealTracker.isRevealing(chatId));
