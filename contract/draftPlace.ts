/**
 * Where a chat's draft lies among the unsaved texts. A chat has its id in every project, so the draft needn't move when
 * the chat or its project does.
 */
export const draftPlace = (chatId: string): [project: string, path: string] => ["drafts", `drafts/${chatId}`];
