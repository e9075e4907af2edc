import { createPromptInput, type PromptInput, usePromptInputStore } from "../../chat";
import { hasContent } from "../send/submission";

const NO_INPUT = createPromptInput();

/** One part of what the user writes in a chat, so that typing draws only the views that show the text. */
export const usePromptField = <Name extends keyof PromptInput>(
  chatId: string,
  name: Name,
): PromptInput[Name] =>
  usePromptInputStore(({ _inputsBySession }) => (_inputsBySession.get(chatId) ?? NO_INPUT)[name]);

export const useHasContent = (chatId: string): boolean =>
  usePromptInputStore(({ _inputsBySession }) => hasContent(_inputsBySession.get(chatId) ?? NO_INPUT));
