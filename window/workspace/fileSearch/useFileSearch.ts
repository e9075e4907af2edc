import { useEffect, useState } from "react";
import type { FileChange } from "../../../contract";
import { useCurrentProjectPath } from "../../core";
import { useFileBrowserStore } from "../../files";
import { runSearch, type SearchRequest, type SearchResults } from "./runSearch";

/** The search starts when the user hasn't typed for this long. */
const TYPING_PAUSE_MS = 500;

interface SearchOutcome extends SearchResults {
  /** the request that led to these results; the current one may be newer */
  request: SearchRequest;
}

/** Searches again whenever the request or the project changes. The last results stay until new ones arrive. */
export function useFileSearch(request: SearchRequest): { outcome: SearchOutcome | null; isLoading: boolean } {
  const { term, mode, isRegex, isCaseSensitive } = request;
  const projectPath = useCurrentProjectPath();
  const tree = useFileBrowserStore((files) => files.directoryTree);
  const [outcome, setOutcome] = useState<SearchOutcome | null>(null);
  const [isLoading, setLoading] = useState(false);
  const [changes, setChanges] = useState(0);

  useEffect(() => {
    const found = new Set(outcome?.groups.map(({ filePath }) => filePath));
    if (found.size === 0) return;
    // When a found file changes, its matches may be in other lines.
    const follow = (_event: unknown, { path }: FileChange) =>
      found.has(path) && setChanges((count) => count + 1);
    window.hostAPI.onFileChange(follow);
    return () => window.hostAPI.removeFileChangeListener(follow);
  }, [outcome]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed tree or file may have other results
  useEffect(() => {
    if (!term.trim() || !projectPath) {
      setOutcome(null);
      setLoading(false);
      return;
    }
    let isOver = false;
    setLoading(true);
    const timer = setTimeout(async () => {
      const asked = { term, mode, isRegex, isCaseSensitive };
      const results = await runSearch(projectPath, asked);
      if (isOver) return;
      setOutcome({ request: asked, ...results });
      setLoading(false);
    }, TYPING_PAUSE_MS);
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [term, mode, isRegex, isCaseSensitive, projectPath, tree, changes]);

  return { outcome, isLoading };
}
