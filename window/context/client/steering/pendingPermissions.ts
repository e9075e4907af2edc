/** Each chat's open permission requests: questions of the agent, and calls that need the user's consent. */
function createPendingPermissions() {
  /** the ids of the requests, and whether each is a question */
  const byChat = new Map<string, Map<string, boolean>>();
  const includes = (chatId: string, isQuestion: boolean): boolean =>
    [...(byChat.get(chatId)?.values() ?? [])].includes(isQuestion);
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
    hasQuestion: (chatId: string): boolean => includes(chatId, true),
    asksConsent: (chatId: string): boolean => includes(chatId, false),
    clear: (): void => byChat.clear(),
  };
}

export const pendingPermissions = createPendingPermissions();
