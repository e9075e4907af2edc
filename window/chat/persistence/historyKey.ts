/** The key of a project's chat among the pending writes. */
export const historyKey = (projectPath: string, chatId: string): string => `${projectPath}\0${chatId}`;

export const isKeyOfChat = (key: string, chatId: string): boolean => key.endsWith(`\0${chatId}`);
