import { normalizePath } from "../paths/normalizePath";
import { readJson, removeKey, writeJson } from "./appStorage";
import { writeLocalStorage } from "./writeLocalStorage";

/** The start of all keys for values that belong to a project. */
export const PROJECT_STORAGE_PREFIX = "project:";

const ids = new Map<string, string>();

/**
 * Registers a project's id. Values are stored by id, so that they survive renaming the folder. Returns
 * whether this page knew another project at that path.
 */
export function nameProject(projectPath: string, id: string): boolean {
  const [path, name] = [projectPath, id].map(normalizePath);
  const before = ids.get(path);
  ids.set(path, name);
  return before !== undefined && before !== name;
}

/** The name under which a project's values are stored: its id, or its path if it was never renamed. */
export const projectName = (projectPath: string): string =>
  ids.get(normalizePath(projectPath)) ?? normalizePath(projectPath);

/** The name is encoded, so that it contains no colon and ends at the first one after the prefix. */
export const projectStorageKey = (projectPath: string, key: string): string =>
  `${PROJECT_STORAGE_PREFIX}${encodeURIComponent(projectName(projectPath))}:${key}`;

/** Splits a key, given without its prefix, into the project and the project's own key. */
export function parseProjectStorageKey(rest: string): { projectPath: string; key: string } | null {
  const end = rest.indexOf(":");
  if (end < 1) return null;
  try {
    return { projectPath: decodeURIComponent(rest.slice(0, end)), key: rest.slice(end + 1) };
  } catch {
    return null;
  }
}

export const getProjectStorageItem = <Value = unknown>(projectPath: string, key: string): Value | null =>
  readJson(projectStorageKey(projectPath, key)) as Value | null;

/** Returns whether there was room for the value. */
export const setProjectStorageItem = (projectPath: string, key: string, value: unknown): boolean =>
  writeJson(projectStorageKey(projectPath, key), value);

export const removeProjectStorageItem = (projectPath: string, key: string): void =>
  removeKey(projectStorageKey(projectPath, key));

/** A project's own keys that start with `start`. */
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

/** Removes a deleted chat's values, since the storage is small and drafts can be long. */
export function removeChatStorage(projectPath: string, chatId: string): void {
  for (const key of findProjectStorageKeys(projectPath).filter(ofChat(chatId)))
    removeProjectStorageItem(projectPath, key);
}

/** Moves a project's values to another project. Where that has a value of its own, the moved one is dropped. */
export function moveProjectStorage(from: string, to: string, isMoved = (_key: string) => true): void {
  if (projectStorageKey(from, "") === projectStorageKey(to, "")) return;
  try {
    for (const name of findProjectStorageKeys(from).filter(isMoved)) {
      const key = projectStorageKey(from, name);
      const text = localStorage.getItem(key) ?? "";
      const moved = projectStorageKey(to, name);
      // The old value is removed first, since there may be no room for both.
      localStorage.removeItem(key);
      if (localStorage.getItem(moved) === null) writeLocalStorage(moved, text);
    }
  } catch {
    // the remaining values keep their old keys
  }
}
