/** Each chat's open permission requests. While there are any, no message is sent into the running turn. */
function createPendingPermissions() {
  const byChat = new Map<string, Set<string>>();
  return {
    add: (chatId: string, requestId: string): void => {
      byChat.set(chatId, (byChat.get(chatId) ?? new Set()).add(requestId));
    },
    remove: (chatId: string, requestId: string): void => {
      const requests = byChat.get(chatId);
      requests?.delete(requestId);
      if (requests?.size === 0) byChat.delete(chatId);
    },
    hasPending: (chatId: string): boolean => byChat.has(chatId),
    clear: (): void => byChat.clear(),
  };
}

export const pendingPermissions = createPendingPermissions();
