/*
 * Hands the chat id, editor ref and models of one composer to the components inside it. The
 * context defaults to null, so useComposer throws outside a provider and its callers need no null
 * check.
 */
import { createContext, type RefObject, useContext } from "react";
import type { ChatInputEditorHandle } from "../editor/plugins/EditorHandlePlugin";
import type { ChatModels } from "../models/chatModels";

export interface ComposerPlace {
  chatId: string;
  editor: RefObject<ChatInputEditorHandle | null>;
  models: ChatModels;
  /** the composer is so narrow that the controls show only icons */
  isCondensed: boolean;
}

export const ComposerContext = createContext<ComposerPlace | null>(null);

export function useComposer(): ComposerPlace {
  const composer = useContext(ComposerContext);
  if (!composer) throw new Error("useComposer must be inside a composer");
  return composer;
}
