import { createPromptInput, type PromptInput, usePromptInputStore } from "../../chat";
import { hasContent } from "../send/submission";

const NO_INPUT = createPromptInput();

/** One field of a chat's unsent message. With this, typing only redraws the views that show the text. */
export const usePromptField = <Name extends keyof PromptInput>(
  chatId: string,
  name: Name,
): PromptInput[Name] =>
  usePromptInputStore(({ _inputsBySession }) => (_inputsBySession.get(chatId) ?? NO_INPUT)[name]);

export const useHasContent = (chatId: string): boolean =>
  usePromptInputStore(({ _inputsBySession }) => hasContent(_inputsBySession.get(chatId) ?? NO_INPUT));
