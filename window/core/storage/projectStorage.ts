import { normalizePath } from "../paths/normalizePath";
import { readJson, removeKey, writeJson } from "./appStorage";
import { writeLocalStorage } from "./writeLocalStorage";

/** Begins every key under which a project's value lies in local storage. */
export const PROJECT_STORAGE_PREFIX = "project:";

const ids = new Map<string, string>();

/**
 * Notes a project's id, so that what is kept for it stays its own when its folder is renamed. Answers whether
 * this page has known another project by that path.
 */
export function nameProject(projectPath: string, id: string): boolean {
  const [path, name] = [projectPath, id].map(normalizePath);
  const before = ids.get(path);
  ids.set(path, name);
  return before !== undefined && before !== name;
}

/** A project's id; that of one which was never renamed is its path. */
export const projectName = (projectPath: string): string =>
  ids.get(normalizePath(projectPath)) ?? normalizePath(projectPath);

/** The name is encoded, so that the first colon after the prefix ends it. */
export const projectStorageKey = (projectPath: string, key: string): string =>
  `${PROJECT_STORAGE_PREFIX}${encodeURIComponent(projectName(projectPath))}:${key}`;

/** Reads a key without its prefix back into what it was made of. */
export function parseProjectStorageKey(rest: string): { projectPath: string; key: string } | null {
  const end = rest.indexOf(":");
  if (end < 1) return null;
  try {
    return { projectPath: decodeURIComponent(rest.slice(0, end)), key: rest.slice(end + 1) };
  } catch {
    return null;
  }
}

/** The value last stored for this project under this key, or null. */
export const getProjectStorageItem = <Value = unknown>(projectPath: string, key: string): Value | null =>
  readJson(projectStorageKey(projectPath, key)) as Value | null;

/** Answers whether there was room for it. */
export const setProjectStorageItem = (projectPath: string, key: string, value: unknown): boolean =>
  writeJson(projectStorageKey(projectPath, key), value);

export const removeProjectStorageItem = (projectPath: string, key: string): void =>
  removeKey(projectStorageKey(projectPath, key));

/** The keys, without the project, that begin so. */
export const findProjectStorageKeys = (projectPath: string, start = ""): string[] => {
  const prefix = projectStorageKey(projectPath, "");
  return Object.keys(localStorage).flatMap((key) =>
    key.startsWith(prefix + start) ? [key.slice(prefix.length)] : [],
  );
};

const ofChat = (chatId: string) => (key: string) => key.endsWith(`:${chatId}`);

/** Moves a chat's draft and modes to another project. */
export const moveChatStorage = (from: string, to: string, chatId: string): void =>
  moveProjectStorage(from, to, ofChat(chatId));

/** Storage is small, and a deleted chat's long draft would stay there for good. */
export function removeChatStorage(projectPath: string, chatId: string): void {
  for (const key of findProjectStorageKeys(projectPath).filter(ofChat(chatId)))
    removeProjectStorageItem(projectPath, key);
}

/** Gives another project all that is kept for this one, except what it has already. */
export function moveProjectStorage(from: string, to: string, isMoved = (_key: string) => true): void {
  if (projectStorageKey(from, "") === projectStorageKey(to, "")) return;
  try {
    for (const name of findProjectStorageKeys(from).filter(isMoved)) {
      const key = projectStorageKey(from, name);
      const text = localStorage.getItem(key) ?? "";
      const moved = projectStorageKey(to, name);
      // The old value is removed first, since storage may have no room for both.
      localStorage.removeItem(key);
      if (localStorage.getItem(moved) === null) writeLocalStorage(moved, text);
    }
  } catch {
    // what is left keeps its old key
  }
}
