import type { ChatNeeds } from "../chat";
import { extractImagesFromToolResult, stubMediaInToolResult } from "./tools/resultImages";

/** Functions for `window/chat`, which can't import this folder. `window/shell/connect.ts` passes them on. */
export const contextForChat = {
  extractImagesFromToolResult,
  stubMediaInToolResult,
} satisfies Partial<ChatNeeds>;
