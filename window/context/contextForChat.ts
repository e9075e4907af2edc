import type { ChatNeeds } from "../chat";
import { extractImagesFromToolResult, stubMediaInToolResult } from "./tools/resultImages";

/** Reads tool results for `window/chat`, which lies below and can't import this room. */
export const contextForChat = {
  extractImagesFromToolResult,
  stubMediaInToolResult,
} satisfies Partial<ChatNeeds>;
