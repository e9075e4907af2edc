import { LogCategory, logger, writeLocalStorage } from "../../core";
import { isSameProjectPath } from "../persistence/projectPath";

const STORAGE_KEY = "vantre.sessionProjects.v1";
const MAX_ENTRIES = 4000;

/**
 * Stores which project each chat belongs to. All windows share the stored map, so a save adds this window's entries
 * to those that the others have stored. If there are too many, the oldest are removed.
 */
export function createProjectMap() {
  const projects = readStored();
  const deleted = new Set<string>();
  let isSaving = false;

  /** saves once at the end of the current task, even after several changes */
  function requestSave(): void {
    if (isSaving) return;
    isSaving = true;
    queueMicrotask(() => {
      isSaving = false;
      save();
    });
  }

  function save(): void {
    const stored = readStored();
    for (const id of deleted) stored.delete(id);
    deleted.clear();
    for (const [id, path] of projects) {
      stored.delete(id);
      stored.set(id, path);
    }
    const kept = [...stored].slice(-MAX_ENTRIES);
    try {
      writeLocalStorage(STORAGE_KEY, JSON.stringify(Object.fromEntries(kept)));
    } catch {
      // the next change saves all entries again
    }
  }

  function record(sessionId: string, projectPath: string): void {
    if (!sessionId || !projectPath) return;
    const known = projects.get(sessionId);
    if (known === projectPath || isSameProjectPath(known, projectPath)) return;
    if (known)
      logger.info(LogCategory.CHAT_STORE, "Chat {} moves from {} to {}", sessionId, known, projectPath);
    projects.set(sessionId, projectPath);
    deleted.delete(sessionId);
    requestSave();
  }

  function forget(sessionId: string): void {
    projects.delete(sessionId);
    deleted.add(sessionId);
    requestSave();
  }

  return { projects, record, forget };
}

function readStored(): Map<string, string> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? "null");
    if (typeof stored !== "object" || stored === null || Array.isArray(stored)) return new Map();
    return new Map(
      Object.entries(stored).filter(([id, path]) => id !== "" && typeof path === "string" && path !== ""),
    );
  } catch {
    return new Map();
  }
}

export type ProjectMap = ReturnType<typeof createProjectMap>;
