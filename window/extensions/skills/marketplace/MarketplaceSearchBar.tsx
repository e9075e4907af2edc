/*
 * Provides the search field and category chips of the marketplace, and the hook that turns both
 * into searches. Typing is delayed and picking a category searches at once; they share one timer,
 * so the latest action decides. The query is in the marketplace store, while the active category
 * is in the hook. The parent calls the hook and passes its result in, which lets other parts of
 * the tab choose a category too.
 */
import { type RefObject, useEffect, useRef, useState } from "react";
import { useTranslation } from "../../../i18n";
import { ChipButton, CloseIcon, IconButton, Row, SearchBox } from "../../../kit";
import styles from "./marketplace.module.css";
import { searchMarketplace, useMarketplaceStore } from "./marketplaceStore";

const SEARCH_AFTER_MS = 200;

/**
 * The entry for all skills has to stay first, because the clear button here and the welcome pane
 * in the tab pick it by index 0. The query can differ from the label: the documents chip searches
 * for "office".
 */
export const SKILL_CATEGORIES = [
  { id: "all", label: "settings:mcp.tab.scopeAll", query: "" },
  { id: "coding", label: "settings:skills.categories.coding", query: "code" },
  { id: "design", label: "settings:skills.categories.design", query: "design" },
  { id: "docs", label: "settings:skills.categories.documents", query: "office" },
  { id: "data", label: "settings:skills.categories.dataSql", query: "data sql" },
  { id: "testing", label: "settings:skills.categories.testing", query: "testing" },
  { id: "research", label: "settings:skills.categories.research", query: "research" },
  { id: "writing", label: "settings:skills.categories.writing", query: "writing" },
] as const;

/**
 * Derived from the list, so a new entry extends the allowed ids without a second edit.
 */
export type SkillCategory = (typeof SKILL_CATEGORIES)[number];

export function useMarketplaceSearch() {
  const [categoryId, setCategoryId] = useState<SkillCategory["id"]>("all");
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Stops a waiting search when the tab unmounts.
  useEffect(() => () => clearTimeout(timer.current), []);
  return {
    categoryId,
    // Stores the query at once, since the field is controlled by it and would lose the typed
    // letter otherwise. Only the search waits: letters at 0, 100 and 180 ms give one search at 380
    // ms. Free text belongs to no category, so the chip goes back to the first one.
    type(query: string) {
      setCategoryId("all");
      useMarketplaceStore.setState({ query });
      clearTimeout(timer.current);
      timer.current = setTimeout(() => searchMarketplace(query), SEARCH_AFTER_MS);
    },
    // Clears the timer first. A search that is still waiting from typing would otherwise start
    // after this one and replace the chosen category's results.
    choose({ id, query }: SkillCategory) {
      setCategoryId(id);
      clearTimeout(timer.current);
      searchMarketplace(query, { clearResults: true });
    },
  };
}

interface SearchBarProps {
  search: ReturnType<typeof useMarketplaceSearch>;
  inputRef: RefObject<HTMLInputElement | null>;
}

export function MarketplaceSearchBar({ search, inputRef }: SearchBarProps) {
  const { t } = useTranslation();
  const { query, results } = useMarketplaceStore();
  return (
    <div className={styles.topBar}>
      <SearchBox
        ref={inputRef}
        autoFocus
        label={t("settings:skills.topBar.searchAria")}
        placeholder={
          results.length
            ? t("settings:marketplaceTab.searchPlaceholderCount", { count: results.length })
            : t("settings:skills.tab.searchPlaceholder")
        }
        value={query}
        onChange={({ target }) => search.type(target.value)}
      >
        {query && (
          <IconButton
            icon={CloseIcon}
            iconSize={14}
            label={t("settings:skills.topBar.clearSearch")}
            onClick={() => {
              // The clear button is rendered just while there is a query, so it can disappear
              // along with the focus. The field gets the focus instead, and the user can type on.
              search.choose(SKILL_CATEGORIES[0]);
              inputRef.current?.focus();
            }}
          />
        )}
      </SearchBox>
      <Row role="tablist" aria-label={t("settings:skills.categories.ariaLabel")}>
        {SKILL_CATEGORIES.map((category) => {
          // Follows the hook's id and not the query, so typing "design" by hand doesn't select the
          // design chip.
          const isActive = category.id === search.categoryId;
          return (
            <ChipButton
              key={category.id}
              role="tab"
              tone={isActive ? "accent" : "neutral"}
              aria-selected={isActive}
              onClick={() => search.choose(category)}
            >
              {t(category.label)}
            </ChipButton>
          );
        })}
      </Row>
    </div>
  );
}
