import { createContext, useContext, useMemo } from "react";
import { isSameProjectPath, useChatStore } from "../../chat";
import { normalizePathForSeparator, withSlashes } from "../../core";
import { useShownChatId } from "../chatContext/chatId";

/** Where a text belongs. Its relative links start from there. */
export interface TextPlace {
  /** the open project, or null if the text belongs to another one */
  root: string | null;
  /** the folder of the shown file; for a chat, its project */
  folder: string | null;
}

export const NOWHERE: TextPlace = { root: null, folder: null };

/** The file whose text is shown, or null in a chat. */
export const ShownFileContext = createContext<string | null>(null);

/** The project of a text that is shown outside of its chat. */
export const ShownProjectContext = createContext<string | null>(null);

export function useTextPlace(): TextPlace {
  const file = useContext(ShownFileContext);
  const shown = useContext(ShownProjectContext);
  const chatId = useShownChatId();
  const open = useChatStore(({ currentPath }) => currentPath || null);
  const project = useChatStore(({ _projectBySession }) =>
    file ? open : (shown ?? _projectBySession.get(chatId ?? "") ?? null),
  );
  return useMemo(
    () => ({
      root: isSameProjectPath(project, open) ? open : null,
      folder: file ? withSlashes(file).replace(/\/[^/]*$/, "") : project,
    }),
    [file, open, project],
  );
}

/** The full paths that a path in the text may mean, the likeliest first. */
export function pathsFrom({ root, folder }: TextPlace, path: string): string[] {
  if (/^(?:~|[a-z]:|\/\/)/i.test(path)) return [path];
  // A path such as "/docs" often starts at the project's folder, so that is tried too.
  const bases = path.startsWith("/") ? ["", root] : /^\.{1,2}(?:\/|$)/.test(path) ? [folder] : [folder, root];
  const paths = bases.flatMap((base) =>
    base === null ? [] : normalizePathForSeparator(`${withSlashes(base)}/${path}`, "/"),
  );
  return paths.length > 0 ? [...new Set(paths)] : [path];
}
