import { createContext } from "react";

/** Which commands of a reply the user has run. */
export interface ReplyCommands {
  haveRun(code: string): boolean;
  noteRun(code: string): void;
}

/** What the blocks in a text know about the text around them. */
export interface TextDetails {
  /** The text isn't complete, and may end in the middle of a block. */
  isCut?: boolean;
  commands?: ReplyCommands;
  /** replaces the code of a diagram with the repaired code */
  onReplaceCode?(oldCode: string, newCode: string): void;
}

export const TextContext = createContext<TextDetails>({});
