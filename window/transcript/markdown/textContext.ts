import { createContext } from "react";

/** The commands of a reply, which can be run from it. */
export interface ReplyCommands {
  haveRun(code: string): boolean;
  noteRun(code: string): void;
}

/** What the blocks within a text know of what is around them. */
export interface TextDetails {
  /** The text ends here for now, perhaps in the middle of a block. */
  isCut?: boolean;
  /** The text was indented at will, as models do, so its indentation is corrected. */
  isLoose?: boolean;
  commands?: ReplyCommands;
  /** takes the code of a repaired diagram */
  onReplaceCode?(oldCode: string, newCode: string): void;
}

export const TextContext = createContext<TextDetails>({});
