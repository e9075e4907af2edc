import { createContext, type RefObject, useContext } from "react";
import type { ChatInputEditorHandle } from "../editor/plugins/EditorHandlePlugin";
import type { ChatModels } from "../models/chatModels";

/** What the parts of one composer share. */
export interface ComposerPlace {
  chatId: string;
  editor: RefObject<ChatInputEditorHandle | null>;
  models: ChatModels;
  /** so narrow that the controls show icons alone */
  isCondensed: boolean;
}

export const ComposerContext = createContext<ComposerPlace | null>(null);

export function useComposer(): ComposerPlace {
  const composer = useContext(ComposerContext);
  if (!composer) throw new Error("useComposer must be inside a composer");
  return composer;
}
