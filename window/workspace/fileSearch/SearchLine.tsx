/*
 * Renders the line in which a search is entered: the input field, a button that steps through the
 * modes, and two toggles for case and regular expressions. It keeps no state of its own. Each
 * control reports just the part of the request that it changes, and the new values come back
 * through the props.
 */
import type { Ref } from "react";
import { nameOfKey, useTranslation } from "../../i18n";
import { isMac } from "../../keyboard";
import { SearchIcon, Tooltip } from "../../kit";
import { SEARCH_MODES, type SearchMode, type SearchRequest } from "./runSearch";
import styles from "./SearchLine.module.css";

interface SearchLineProps {
  /** the field for the search term */
  ref: Ref<HTMLInputElement>;
  request: SearchRequest;
  /**
   * Gets only the changed fields, so the receiver has to merge them into the request.
   */
  onChange: (part: Partial<SearchRequest>) => void;
  onFocusInput: () => void;
}

/**
 * Needs an entry for each search mode, as it is indexed with the current one.
 */
const PLACEHOLDERS = {
  all: "fileBrowser:fileSearch.placeholderFiles",
  filename: "fileBrowser:fileSearch.placeholderFilename",
  content: "fileBrowser:fileSearch.placeholderContent",
} as const;

/**
 * The remainder leads from the last mode back to the first: with three modes, index 2 gives 3 % 3
 * = 0.
 */
const modeAfter = (mode: SearchMode): SearchMode =>
  SEARCH_MODES[(SEARCH_MODES.indexOf(mode) + 1) % SEARCH_MODES.length];

export function SearchLine({ ref, request, onChange, onFocusInput }: SearchLineProps) {
  const { t } = useTranslation();
  const { term, mode, isCaseSensitive, isRegex } = request;
  // Also serves as the field's accessible name, because a placeholder disappears once something is
  // typed.
  const placeholder = t(PLACEHOLDERS[mode], {
    prefix: isMac() ? "⌘" : nameOfKey("Ctrl"),
  });
  // The click handler is on the whole line, so a click on the icon or the space between the
  // controls also puts the focus into the field. Clicks on the buttons bubble up to it as well,
  // which lets the user go on typing after a change of mode.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: clicks move the focus to the field inside
    // biome-ignore lint/a11y/useKeyWithClickEvents: clicks move the focus to the field inside
    <div className={styles.line} onClick={onFocusInput}>
      <SearchIcon size={13} />
      <input
        ref={ref}
        type="text"
        className={styles.input}
        placeholder={placeholder}
        aria-label={placeholder}
        spellCheck={false}
        value={term}
        onChange={(event) => onChange({ term: event.target.value })}
      />
      <Tooltip content={t("fileBrowser:search.searchModeTooltip")} direction="bottom">
        <button type="button" className={styles.mode} onClick={() => onChange({ mode: modeAfter(mode) })}>
          {t(`fileBrowser:search.mode.${mode}`)}
        </button>
      </Tooltip>
      <Toggle
        sign="Aa"
        label={t("fileBrowser:search.caseSensitive")}
        isOn={isCaseSensitive}
        onToggle={() => onChange({ isCaseSensitive: !isCaseSensitive })}
      />
      <Toggle
        sign=".*"
        label={t("fileBrowser:search.regex")}
        isOn={isRegex}
        onToggle={() => onChange({ isRegex: !isRegex })}
      />
    </div>
  );
}

interface ToggleProps {
  sign: string;
  label: string;
  isOn: boolean;
  onToggle: () => void;
}

/**
 * The sign alone says little to a screen reader, so the label is both the tooltip and the
 * accessible name, and aria-pressed tells the state.
 */
const Toggle = ({ sign, label, isOn, onToggle }: ToggleProps) => (
  <Tooltip content={label} direction="bottom">
    <button type="button" aria-label={label} aria-pressed={isOn} className={styles.toggle} onClick={onToggle}>
      {sign}
    </button>
  </Tooltip>
);
