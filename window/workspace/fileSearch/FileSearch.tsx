/*
 * Holds the search request and shows what came of it: a note, a heading with the number of
 * matches, and the list of results. Each edit of the request goes through one function, which also
 * resets the cursor and unfolds the list, and the search hook turns the request into an outcome.
 * Keys are handled on the whole panel, so the arrows move a cursor through the results while the
 * focus can stay in the input field.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { useTranslation } from "../../i18n";
import { ChevronRightIcon, isCommitEnterKey, lazyView } from "../../kit";
import styles from "./FileSearch.module.css";
import type { SearchResultGroup } from "./groupHits";
import { openSearchResult } from "./openSearchResult";
import { SEARCH_MODES, type SearchMode, type SearchRequest } from "./runSearch";
import { SearchLine } from "./SearchLine";
import { searchPattern } from "./searchPattern";
import { toggleResults } from "./toggleResults";
import { useFileSearch } from "./useFileSearch";
import { useSearchKeys } from "./useSearchKeys";

/**
 * The dynamic import keeps the list and its virtualizer out of this module's static imports.
 */
const FileSearchResults = lazyView(async () => (await import("./FileSearchResults")).FileSearchResults);

const NO_REQUEST: SearchRequest = { term: "", mode: "all", isRegex: false, isCaseSensitive: false };

/** Opens a file at its first found line, or at the top if its name matches. */
const openGroup = ({ filePath, isNameMatch, lines: [first] }: SearchResultGroup) =>
  openSearchResult(filePath, isNameMatch ? undefined : first);

/** Finds files of the project by name or content. The user can open them, or select them for the chat. */
export function FileSearch() {
  const { t } = useTranslation();
  const panel = useRef<HTMLElement>(null);
  const input = useRef<HTMLInputElement>(null);
  const [request, setRequest] = useState(NO_REQUEST);
  // Folded by the heading's button, and unfolded again by any change of the request.
  const [areShown, setShown] = useState(true);
  /** the result that was reached with the arrow keys; its index may change when the search runs again */
  const [cursorPath, setCursorPath] = useState<string>();
  const { outcome, isLoading } = useFileSearch(request);
  // A path that is no longer among the results gives -1, which puts the cursor back at the input
  // field.
  const groups = outcome?.groups ?? [];
  /** -1 for the input field */
  const cursor = groups.findIndex(({ filePath }) => filePath === cursorPath);
  const hasTerm = request.term.trim() !== "";
  // Loading isn't tested here, so results that the hook still holds stay visible and within reach
  // of the arrow keys while a new search runs.
  const isListShown = hasTerm && areShown && groups.length > 0;

  // Enter opens the first result, even if the search is still running.
  const [opensFirst, setOpensFirst] = useState(false);
  const [first] = groups;
  // The wish is cleared before the file opens, so results that arrive later don't open another
  // one. It is also dropped if the search ends without a result.
  useEffect(() => {
    if (!opensFirst || isLoading) return;
    setOpensFirst(false);
    if (first) openGroup(first);
  }, [opensFirst, isLoading, first]);

  const change = (part: Partial<SearchRequest>) => {
    setCursorPath(undefined);
    setShown(true);
    setOpensFirst(false);
    // Emptying the term sets the mode back to "all": clearing "ab" in content mode leaves an empty
    // term in mode "all". If the term was empty before, the new mode is kept, since otherwise no
    // mode could be chosen before typing.
    setRequest((before) => {
      const next = { ...before, ...part };
      return next.term.trim() || !before.term.trim() ? next : { ...next, mode: "all" };
    });
  };
  const focusInput = () => {
    setCursorPath(undefined);
    input.current?.focus();
  };
  useSearchKeys(panel, {
    show: (mode: SearchMode | undefined) => {
      // Without a known mode the request stays as it is. The term is selected in either case, so
      // typing replaces it.
      if (mode && SEARCH_MODES.includes(mode)) change({ mode });
      focusInput();
      input.current?.select();
    },
    toggleCase: () => change({ isCaseSensitive: !request.isCaseSensitive }),
    toggleRegex: () => change({ isRegex: !request.isRegex }),
  });

  const press = (event: KeyboardEvent) => {
    // While an input method is composing text, Enter, Escape and the arrows belong to it.
    if (event.nativeEvent.isComposing) return;
    if (event.key === "Escape") {
      // Otherwise Escape would also close a view, or stop the chat.
      event.preventDefault();
      return change({ term: "" });
    }
    // With the cursor on a result, Enter is handled further below. The test of the target leaves
    // Enter to the buttons of the search line when they have the focus.
    if (isCommitEnterKey(event) && cursor < 0 && hasTerm && event.target === input.current) {
      // Otherwise the editor that opens would get the key too, and replace the word that it has selected.
      event.preventDefault();
      return setOpensFirst(true);
    }
    if (!isListShown) return;
    // With three results, ArrowDown goes from -1 to 0, 1 and 2 and then stays at 2, and ArrowUp
    // goes back down to -1. Other keys give undefined.
    const reached = { ArrowDown: Math.min(cursor + 1, groups.length - 1), ArrowUp: Math.max(cursor - 1, -1) }[
      event.key
    ];
    // Undefined while the cursor is at -1, so ArrowLeft and ArrowRight still move the caret in the
    // input field.
    const file = groups[cursor]?.filePath;
    if (reached === -1 && cursor === 0) focusInput();
    else if (reached !== undefined && reached !== cursor) setCursorPath(groups[reached].filePath);
    else if (file && event.key === "ArrowLeft") toggleResults([file]);
    else if (file && (event.key === "ArrowRight" || event.key === "Enter")) openGroup(groups[cursor]);
    else return;
    // Reached only by keys that did something. Others, such as ArrowDown on the last result, keep
    // their default action.
    event.preventDefault();
  };

  // The notes for a running search, one that ran out of time and one without results exclude each
  // other. A "+" after the sum says that there may be more matches than were counted. The list
  // gets the outcome's request and not the current one, so its marks fit the results on display
  // even while the user is typing.
  return (
    <search ref={panel} className={styles.panel} onKeyDown={press}>
      <SearchLine ref={input} request={request} onChange={change} onFocusInput={focusInput} />
      {hasTerm && isLoading && (
        <p className={styles.note} role="status">
          {t("fileBrowser:search.loadingResults")}
          <span className={styles.dots} />
        </p>
      )}
      {hasTerm && !isLoading && outcome?.isOutOfTime && (
        <p className={styles.note} role="status">
          {t("fileBrowser:search.outOfTime")}
        </p>
      )}
      {hasTerm && !isLoading && groups.length === 0 && !outcome?.isOutOfTime && (
        <p className={styles.note} role="status">
          {t(
            searchPattern(request.term, request) && !outcome?.isRefused
              ? "fileBrowser:search.noResultsFound"
              : "fileBrowser:search.invalidRegex",
          )}
        </p>
      )}
      {hasTerm && !isLoading && groups.length > 0 && (
        <button
          type="button"
          aria-expanded={areShown}
          className={styles.heading}
          onClick={() => setShown(!areShown)}
        >
          <ChevronRightIcon size={12} />
          {areShown ? t("fileBrowser:search.foundResults") : t("fileBrowser:search.showResults")}{" "}
          {t("fileBrowser:search.searchResults")}
          <b>
            {" "}
            ({groups.reduce((sum, { count }) => sum + count, 0)}
            {(outcome?.hasMore || outcome?.isOutOfTime) && "+"})
          </b>
        </button>
      )}
      {isListShown && !isLoading && outcome?.hasMore && (
        <p className={styles.note} role="status">
          {t("fileBrowser:search.moreThanShown")}
        </p>
      )}
      {isListShown && outcome && (
        <FileSearchResults groups={groups} request={outcome.request} cursorPath={cursorPath} />
      )}
    </search>
  );
}
