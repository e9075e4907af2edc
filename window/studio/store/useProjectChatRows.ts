import { useMemo } from "react";
import { useChatRegistry } from "../../chat";
import { useCurrentProjectPath } from "../../core";
import { findStudioProject, useStudioProjectsStore } from "./studioProjectsStore";

export interface StudioChatRow {
  id: string;
  title: string;
  updatedAt: number;
}

/**
 * The chats of a project, newest first. For the open project, the window's chat registry is used too, because
 * it's more up to date than the host's list.
 */
export function useProjectChatRows(path: string): StudioChatRow[] {
  const listed = useStudioProjectsStore(({ chatsByProject }) => chatsByProject[path]);
  const currentPath = useCurrentProjectPath();
  const known = useChatRegistry(({ chatsById }) => (path === currentPath ? chatsById : null), currentPath);
  return useMemo(() => {
    const rows = new Map<string, StudioChatRow>(listed?.map((row) => [row.id, row]));
    for (const { id, title, updatedAt, deletedAt, sessionType = "normal" } of known?.values() ?? [])
      if (deletedAt) rows.delete(id);
      else if (sessionType === "normal")
        rows.set(id, { id, title, updatedAt: Math.max(updatedAt, rows.get(id)?.updatedAt ?? 0) });
    return [...rows.values()].sort((a, b) => b.updatedAt - a.updatedAt);
  }, [listed, known]);
}

const NO_PINS: string[] = [];

/** The pinned chats come first, in the order in which they were pinned. */
export function useOrderedChatRows(path: string): { rows: StudioChatRow[]; pins: string[] } {
  const rows = useProjectChatRows(path);
  const stored = useStudioProjectsStore((state) => findStudioProject(state, path)?.pinnedChats ?? NO_PINS);
  const isListed = useStudioProjectsStore(({ chatsByProject }) => chatsByProject[path] !== undefined);
  // Ignores the pins of deleted chats.
  const present = isListed ? stored.filter((pin) => rows.some(({ id }) => id === pin)) : stored;
  const key = present.join(" ");
  // The rows render again only when the pins themselves have changed.
  const pins = useMemo(() => key.split(" ").filter(Boolean), [key]);
  const place = ({ id }: StudioChatRow) => (pins.includes(id) ? pins.indexOf(id) : pins.length);
  return { rows: rows.toSorted((a, b) => place(a) - place(b)), pins };
}
