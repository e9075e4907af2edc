import type { PermissionRequest } from "../../../contract";

/** The chats that show a request. An agent usually has no tab, so the chat that started it shows the request too. */
export const chatsThatShow = ({ chatId, parentSessionId }: PermissionRequest): string[] =>
  parentSessionId ? [chatId, parentSessionId] : [chatId];
