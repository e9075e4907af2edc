import { useEffect, useState } from "react";
import type { FileChange } from "../../../contract";
import { useCurrentProjectPath } from "../../core";
import { useFileBrowserStore } from "../../files";
import { runSearch, type SearchRequest, type SearchResults } from "./runSearch";

/** The search starts when the user hasn't typed for this long. */
const TYPING_PAUSE_MS = 500;
/** While files change, the search is repeated only after this pause. */
const REPEAT_PAUSE_MS = 2000;

interface SearchOutcome extends SearchResults {
  /** the request that led to these results; the current one may be newer */
  request: SearchRequest;
}

/**
 * Searches when the request or the project changes, and again after files have changed. The last results stay until
 * new ones arrive.
 */
export function useFileSearch(request: SearchRequest): { outcome: SearchOutcome | null; isLoading: boolean } {
  const { term, mode, isRegex, isCaseSensitive } = request;
  const projectPath = useCurrentProjectPath();
  const [outcome, setOutcome] = useState<SearchOutcome | null>(null);
  const [isLoading, setLoading] = useState(false);

  useEffect(() => {
    if (!term.trim() || !projectPath) {
      setOutcome(null);
      setLoading(false);
      return;
    }
    const asked = { term, mode, isRegex, isCaseSensitive };
    let found = new Set<string>();
    let isOutdated = true;
    let isOver = false;
    const search = async () => {
      if (isOutdated) {
        isOutdated = false;
        const results = await runSearch(projectPath, asked);
        if (isOver) return;
        found = new Set(results.groups.map(({ filePath }) => filePath));
        setOutcome({ request: asked, ...results });
        setLoading(false);
      }
      timer = setTimeout(search, REPEAT_PAUSE_MS);
    };
    setLoading(true);
    let timer = setTimeout(search, TYPING_PAUSE_MS);

    const unsubscribe = useFileBrowserStore.subscribe(({ directoryTree }, before) => {
      isOutdated ||= directoryTree !== before.directoryTree;
    });
    // When a found file changes, its matches may be in other lines.
    const follow = (_event: unknown, { path }: FileChange) => {
      isOutdated ||= found.has(path);
    };
    window.hostAPI.onFileChange(follow);
    return () => {
      isOver = true;
      clearTimeout(timer);
      unsubscribe();
      window.hostAPI.removeFileChangeListener(follow);
    };
  }, [term, mode, isRegex, isCaseSensitive, projectPath]);

  return { outcome, isLoading };
}
