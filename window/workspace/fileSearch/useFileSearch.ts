import { useEffect, useState } from "react";
import { useCurrentProjectPath } from "../../core";
import { useFileBrowserStore } from "../../files";
import { runSearch, type SearchRequest, type SearchResults } from "./runSearch";

/** Whoever types on isn't searching yet. */
const TYPING_PAUSE_MS = 500;

interface SearchOutcome extends SearchResults {
  /** what the results answer; the fields may have changed since */
  request: SearchRequest;
}

/** Searches for the request whenever it changes, or the project does. The newest answer stays. */
export function useFileSearch(request: SearchRequest): { outcome: SearchOutcome | null; isLoading: boolean } {
  const { term, mode, isRegex, isCaseSensitive } = request;
  const projectPath = useCurrentProjectPath();
  const tree = useFileBrowserStore((files) => files.directoryTree);
  const [outcome, setOutcome] = useState<SearchOutcome | null>(null);
  const [isLoading, setLoading] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed tree may hold other results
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
  }, [term, mode, isRegex, isCaseSensitive, projectPath, tree]);

  return { outcome, isLoading };
}
