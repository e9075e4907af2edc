import { toStoragePath } from "./projectPath";

/** Chats that exist only in this window: for each project, the chats' ids and titles. */
const titlesByProject = new Map<string, Map<string, string>>();

/** The ids of new chats that the host has been asked to create. */
export const requestedChatIds = new Set<string>();

const titlesOf = (projectPath: string): Map<string, string> | undefined =>
  titlesByProject.get(toStoragePath(projectPath));

export const isEphemeralChat = (projectPath: string, chatId: string): boolean =>
  titlesOf(projectPath)?.has(chatId) ?? false;

export const getEphemeralTitle = (projectPath: string, chatId: string): string | undefined =>
  titlesOf(projectPath)?.get(chatId);

export function setEphemeralChat(projectPath: string, chatId: string, title: string): void {
  const titles = titlesOf(projectPath) ?? new Map<string, string>();
  titlesByProject.set(toStoragePath(projectPath), titles.set(chatId, title));
}

export function forgetEphemeralChat(projectPath: string, chatId: string): boolean {
  requestedChatIds.delete(chatId);
  return titlesOf(projectPath)?.delete(chatId) ?? false;
}
