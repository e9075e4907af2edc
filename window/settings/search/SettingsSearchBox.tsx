/*
 * A search field with its results below, built as a combobox: focus stays in the field while the
 * arrow keys move a highlight. Typing sets the query, each render with visible results searches
 * again, and a picked entry goes to `onNavigate` with its tab and id. Results show only while the
 * field counts as focused and holds more than blanks. Losing focus hides them after a delay, and
 * regaining it cancels that.
 */
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from "react";
import type { ModelProvider } from "../../../contract";
import { useTranslation } from "../../i18n";
import { isCommitEnterKey, SearchBox } from "../../kit";
import type { SettingsPages } from "../modal/settingsPages";
import type { SettingsTab } from "../settingsTabs";
import { findSettings } from "./findSettings";
import styles from "./SettingsSearchBox.module.css";
import type { SettingsSearchEntry } from "./searchEntries";
import { useSearchIndex } from "./useSearchIndex";

interface SettingsSearchBoxProps {
  onNavigate: (tab: SettingsTab, id: string) => void;
  providers: readonly ModelProvider[];
  /**
   * Supplies the page title beside each result. A tab that is missing here shows no title.
   */
  pages: SettingsPages;
  leftAccessory?: ReactNode;
  rightAccessory?: ReactNode;
}

const LIST_ID = "settings-search-listbox";
/**
 * Links a row to `aria-activedescendant` and lets `highlight` find its element, so both must use
 * the same position.
 */
const rowId = (index: number) => `search-result-${index}`;

/** Finds a single setting on any page and leads there. */
export function SettingsSearchBox({
  onNavigate,
  providers,
  pages,
  leftAccessory,
  rightAccessory,
}: SettingsSearchBoxProps) {
  const { t } = useTranslation();
  const index = useSearchIndex(providers);
  const field = useRef<HTMLInputElement>(null);
  const hiding = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [query, setQuery] = useState("");
  const [isFocused, setFocused] = useState(false);
  const [highlighted, setHighlighted] = useState(0);
  const isShown = isFocused && query.trim() !== "";
  // Searches the pages as they are now, since some are mounted only after the first letters are typed.
  const rows = isShown ? findSettings(query, index) : [];

  // Drops a pending timer on unmount, so that it can't set state afterwards.
  useEffect(() => () => clearTimeout(hiding.current), []);

  // A new query brings other rows, so the highlight goes back to the first one.
  const type = (text: string) => {
    setQuery(text);
    setHighlighted(0);
  };
  const pageTitle = (tab: SettingsTab) => {
    const title = pages[tab]?.title;
    return title && t(title);
  };
  // Serves the arrow keys. The pointer sets the highlight without scrolling, so the list doesn't
  // move beneath it.
  const highlight = (row: number) => {
    setHighlighted(row);
    document.getElementById(rowId(row))?.scrollIntoView({ block: "nearest" });
  };
  const pick = (entry: SettingsSearchEntry) => {
    // An empty query hides the results at once, whereas the blur alone would leave them up for
    // another 150 ms.
    type("");
    field.current?.blur();
    onNavigate(entry.tab, entry.id);
  };

  const handleKeys = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key === "Escape") {
      event.preventDefault();
      // Keeps this key press from React handlers further up and from native listeners that are
      // still to run. One press thus only clears the query, or leaves the field if the query is
      // blank.
      event.stopPropagation();
      event.nativeEvent.stopImmediatePropagation();
      if (query.trim()) type("");
      else field.current?.blur();
    } else if (rows.length && (event.key === "ArrowDown" || event.key === "ArrowUp")) {
      event.preventDefault();
      // Wraps around at both ends. With 5 rows, ArrowUp from 0 gives (0 - 1 + 5) % 5 = 4, and
      // ArrowDown from 4 gives (4 + 1 + 5) % 5 = 0. Adding the length matters because `%` keeps a
      // negative sign.
      highlight((highlighted + (event.key === "ArrowDown" ? 1 : -1) + rows.length) % rows.length);
    } else if (rows.length && isCommitEnterKey(event)) {
      event.preventDefault();
      // The rows are searched anew on each render and can become fewer without typing, so the
      // highlight may point past the end. The first row is then picked.
      pick(rows[highlighted] ?? rows[0]);
    }
  };

  // Preventing the default of `mousedown` on a row keeps the focus in the field. Row keys join id
  // and label, so entries for the same section need different labels.
  return (
    <div className={styles.bar}>
      {leftAccessory}
      <div className={styles.search}>
        <SearchBox
          ref={field}
          role="combobox"
          aria-expanded={isShown}
          aria-controls={LIST_ID}
          aria-activedescendant={rows.length ? rowId(highlighted) : undefined}
          aria-autocomplete="list"
          label={t("settings:actions.search")}
          value={query}
          onChange={(event) => type(event.target.value)}
          onKeyDown={handleKeys}
          onFocus={() => {
            // Without this, a quick return to the field would still have its results hidden by the
            // earlier blur.
            clearTimeout(hiding.current);
            setFocused(true);
          }}
          onBlur={() => {
            // delayed, so that a click on a result is still handled
            hiding.current = setTimeout(() => setFocused(false), 150);
          }}
        />
        {isShown && (
          <div
            id={LIST_ID}
            role="listbox"
            aria-label={t("settings:actions.search")}
            className={styles.results}
          >
            {rows.length === 0 && <div className={styles.none}>{t("settings:search.noResults")}</div>}
            {rows.map((entry, row) => (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the field takes the keys for its results
              <div
                key={`${entry.id} ${entry.label}`}
                id={rowId(row)}
                role="option"
                tabIndex={-1}
                aria-selected={row === highlighted}
                className={styles.result}
                onPointerMove={() => setHighlighted(row)}
                onMouseDown={(event) => event.preventDefault()}
                onClick={() => pick(entry)}
              >
                <span className={styles.what}>
                  <span>{entry.label}</span>
                  <span className={styles.section}>{entry.section}</span>
                </span>
                <span className={styles.tab}>{pageTitle(entry.tab)}</span>
              </div>
            ))}
          </div>
        )}
      </div>
      {rightAccessory}
    </div>
  );
}
