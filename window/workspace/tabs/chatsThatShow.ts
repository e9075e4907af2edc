import type { PermissionRequest } from "../../../contract";

/** Where a request can be answered. An agent mostly has no tab: it asks in the chat that started it. */
export const chatsThatShow = ({ chatId, parentSessionId }: PermissionRequest): string[] =>
  parentSessionId ? [chatId, parentSessionId] : [chatId];
