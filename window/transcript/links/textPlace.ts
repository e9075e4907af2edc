import { createContext, useContext, useMemo } from "react";
import { isSameProjectPath, useChatStore } from "../../chat";
import { normalizePathForSeparator, withSlashes } from "../../core";
import { useShownChatId } from "../chatContext/chatId";

/** Where a text stands, which is where its links count from. */
export interface TextPlace {
  /** the open project, if the text belongs to it */
  root: string | null;
  /** that of the file; a chat's is its project */
  folder: string | null;
}

export const NOWHERE: TextPlace = { root: null, folder: null };

/** The file whose text is shown; null in a chat. */
export const ShownFileContext = createContext<string | null>(null);

/** The project that a text is about, where that's shown outside of its chat. */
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

/** The full paths that a path in the text can mean, the likeliest first. */
export function pathsFrom({ root, folder }: TextPlace, path: string): string[] {
  if (/^(?:~|[a-z]:|\/\/)/i.test(path)) return [path];
  // A path such as "/docs" is often meant from the top of the project, so that is tried too.
  const bases = path.startsWith("/") ? ["", root] : /^\.{1,2}(?:\/|$)/.test(path) ? [folder] : [folder, root];
  const paths = bases.flatMap((base) =>
    base === null ? [] : normalizePathForSeparator(`${withSlashes(base)}/${path}`, "/"),
  );
  return paths.length > 0 ? [...new Set(paths)] : [path];
}
