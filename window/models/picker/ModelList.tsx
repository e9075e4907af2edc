import { type KeyboardEvent, type ReactNode, useId, useMemo, useState } from "react";
import type { ModelPreset } from "../../../contract";
import { raise } from "../../bridge";
import { useTranslation } from "../../i18n";
import { Button, lazyView, SearchIcon } from "../../kit";
import styles from "./ModelList.module.css";
import { type ModelRow, ROW_HEIGHT } from "./modelRows";

/** Loaded separately, so that the search field can take keys at once. */
const ModelListRows = lazyView(async () => (await import("./ModelListRows")).ModelListRows);

interface ModelListProps {
  /**
   * returns the rows for a query, and all rows for an empty one; must stay the same function while the rows are the
   * same
   */
  rowsFor: (query: string) => ModelRow[];
  selected: ModelPreset | null | undefined;
  /** shown above the list while the search field is empty */
  notice?: ReactNode;
  onPick: (row: ModelRow) => void;
}

const PADDING = 4;

/** A search field above a list of models. The arrow keys move through the list. */
export function ModelList({ rowsFor, selected, notice, onPick }: ModelListProps) {
  const { t } = useTranslation();
  const listId = useId();
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null);
  const [query, setQuery] = useState("");
  const [highlighted, setHighlighted] = useState(-1);
  const rows = useMemo(() => rowsFor(query), [rowsFor, query]);
  const count = rowsFor("").length;
  const rowId = (index: number) => `${listId}-${index}`;

  const move = (step: 1 | -1) => {
    let index = highlighted + step;
    while (rows[index]?.kind === "title") index += step;
    if (index >= rows.length) return;
    setHighlighted(Math.max(index, -1));
  };
  const handleKeys = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key === "ArrowDown") move(1);
    else if (event.key === "ArrowUp") move(-1);
    else if (event.key === "Enter" && rows[highlighted]) onPick(rows[highlighted]);
    else return;
    event.preventDefault();
  };

  return (
    <>
      <div className={styles.search}>
        <SearchIcon size={14} />
        <input
          // biome-ignore lint/a11y/noAutofocus: the list was opened to choose from it
          autoFocus
          role="combobox"
          aria-expanded="true"
          aria-controls={listId}
          aria-activedescendant={highlighted < 0 ? undefined : rowId(highlighted)}
          aria-label={t("chat:modelSelector.searchPlaceholder")}
          placeholder={t("chat:modelSelector.searchPlaceholder")}
          spellCheck={false}
          autoComplete="off"
          className={styles.field}
          value={query}
          onChange={(event) => {
            setQuery(event.target.value);
            setHighlighted(-1);
            if (scroller) scroller.scrollTop = 0;
          }}
          onKeyDown={handleKeys}
        />
      </div>
      {query === "" && notice}
      <div
        ref={setScroller}
        id={listId}
        role="listbox"
        className={styles.rows}
        // as high as the whole list, so that the search field stays in place while the rows load
        style={{ minHeight: 48, height: count > 0 ? count * ROW_HEIGHT + 2 * PADDING : "auto" }}
      >
        {rows.length === 0 && (
          <div className={styles.none}>
            {t(
              count > 0 ? "chat:modelSelector.noModelsMatch" : "settings:models.helperModel.noProvidersReady",
            )}
            {count === 0 && (
              <Button small onClick={() => raise("open-settings", { tab: "llm_providers" })}>
                {t("common:buttons.openSettings")}
              </Button>
            )}
          </div>
        )}
        {scroller && <ModelListRows {...{ rows, scroller, selected, highlighted, rowId, onPick }} />}
      </div>
    </>
  );
}
