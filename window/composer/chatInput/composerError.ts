import { create } from "zustand";

const SHOWN_MS = 5000;

/** What went wrong last, by chat. */
const useErrors = create<Record<string, string | null>>()(() => ({}));
const timers = new Map<string, ReturnType<typeof setTimeout>>();

/** Shows one text above the chat's composer for a while; a new text takes its place. */
export function showComposerError(chatId: string, text: string | null): void {
  clearTimeout(timers.get(chatId));
  useErrors.setState({ [chatId]: text });
  if (text)
    timers.set(
      chatId,
      setTimeout(() => useErrors.setState({ [chatId]: null }), SHOWN_MS),
    );
}

export const useComposerError = (chatId: string): string | null =>
  useErrors((errors) => errors[chatId] ?? null);
