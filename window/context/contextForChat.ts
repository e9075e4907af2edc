import { buildEvictionStubIfShorter, isNeverEvictedTool, isReadTool } from "../../contract";
import type { ChatNeeds } from "../chat";
import { selectTailFloorToolCallIds } from "./budget/tailFloor";
import { collectToolCallsOfMessage } from "./budget/toolCalls";
import { isEvictableToolResult } from "./tools/chatFolders";
import { toolResultPayloadToText } from "./tools/payloadText";
import { extractImagesFromToolResult, stubMediaInToolResult } from "./tools/resultImages";

/** Tells `window/chat` which tool results a prompt can do without. That lies below and can't import this room. */
export const contextForChat = {
  collectToolCallsOfMessage,
  isNeverEvictedTool,
  isEvictableToolResult,
  isReadTool,
  toolResultPayloadToText,
  buildEvictionStubIfShorter: (...result) => buildEvictionStubIfShorter(...result) ?? null,
  selectTailFloorToolCallIds,
  extractImagesFromToolResult,
  stubMediaInToolResult,
} satisfies Partial<ChatNeeds>;
