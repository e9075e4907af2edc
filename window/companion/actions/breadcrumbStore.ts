/*
 * Keeps a short list of action results per session, in memory. `append` gives each entry an id, by
 * which `markUndone` later finds it to record how its undo went. Both build new lists instead of
 * mutating the old ones.
 */
import { create } from "zustand";

/** The result of an action, as shown to the user. */
export interface Breadcrumb {
  id: string;
  kind: "info" | "error";
  text: string;
  undo?(): unknown;
  undone?: boolean;
  undoError?: string;
}

interface BreadcrumbState {
  bySession: Partial<Record<string, Breadcrumb[]>>;
  append(sessionId: string | null, entry: Omit<Breadcrumb, "id">): void;
  markUndone(sessionId: string, id: string, undoError?: string): void;
}

const MOST_KEPT = 8;

export const useCompanionBreadcrumbStore = create<BreadcrumbState>()((set) => {
  const change = (sessionId: string, changeIn: (entries: Breadcrumb[]) => Breadcrumb[]) =>
    set(({ bySession }) => ({
      bySession: { ...bySession, [sessionId]: changeIn(bySession[sessionId] ?? []) },
    }));
  return {
    bySession: {},
    // Without a session id the entry is dropped. A ninth entry pushes out the oldest.
    append: (sessionId, entry) =>
      sessionId &&
      change(sessionId, (entries) => [...entries, { ...entry, id: crypto.randomUUID() }].slice(-MOST_KEPT)),
    // A failed undo leaves `undone` false and stores its error; a later success clears that error.
    markUndone: (sessionId, id, undoError) =>
      change(sessionId, (entries) =>
        entries.map((entry) => (entry.id === id ? { ...entry, undone: !undoError, undoError } : entry)),
      ),
  };
});
