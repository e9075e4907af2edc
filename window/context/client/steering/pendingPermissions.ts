/** Each chat's open permission requests. While there are any, no message is sent into the running turn. */
function createPendingPermissions() {
  /** the ids of the requests, and whether each is a question that the user answers in words */
  const byChat = new Map<string, Map<string, boolean>>();
  return {
    add: (chatId: string, requestId: string, isQuestion = false): void => {
      byChat.set(chatId, (byChat.get(chatId) ?? new Map()).set(requestId, isQuestion));
    },
    remove: (chatId: string, requestId: string): void => {
      const requests = byChat.get(chatId);
      requests?.delete(requestId);
      if (requests?.size === 0) byChat.delete(chatId);
    },
    hasPending: (chatId: string): boolean => byChat.has(chatId),
    hasQuestion: (chatId: string): boolean => [...(byChat.get(chatId)?.values() ?? [])].includes(true),
    clear: (): void => byChat.clear(),
  };
}

export const pendingPermissions = createPendingPermissions();
