/*
 * Draws the left column of the marketplace: an error note, the installed rows, the other rows, and
 * then skeletons, a button for more or an empty state. The parent supplies the grouped rows and
 * the selection, while the request state is read from the marketplace store. A click reports the
 * row's id to the parent, which sends it back as `selectedId`. The rows are plain buttons whose
 * data attribute and tab order the parent's key handling builds on.
 */
import { useTranslation } from "../../../i18n";
import { Badge, Button, CheckIcon, DownloadIcon, EmptyState } from "../../../kit";
import { Heading } from "../../parts/parts";
import parts from "../../parts/parts.module.css";
import { MarketplaceErrorState } from "./MarketplaceErrorState";
import styles from "./marketplace.module.css";
import { formatInstallCount, type MarketplaceRow, marketplaceInstallState } from "./marketplaceRows";
import { loadMoreMarketplace, useMarketplaceStore } from "./marketplaceStore";

/**
 * The width is a percentage of the container. The bar is hidden from screen readers because it
 * carries no information.
 */
export const SkeletonBar = ({ width }: { width: number }) => (
  <div aria-hidden className={styles.bar} style={{ width: `${width}%` }} />
);

/**
 * The numbers are keys and also vary the bar widths. Index 4 gives 50 + 28 % 25 = 53 and 30 + 44 %
 * 20 = 34 percent.
 */
const SKELETON_ROWS = [0, 1, 2, 3, 4, 5];

/**
 * Used as a ref, so React calls it with the element when a row becomes selected and with null when
 * it no longer is. It is defined outside the component to keep one identity: an inline function
 * would run on each render and pull the list back while the user scrolls. `nearest` doesn't scroll
 * if the row is already visible.
 */
const keepInView = (row: HTMLElement | null) => void row?.scrollIntoView({ block: "nearest" });

function MarketplaceResultRow({
  row,
  isSelected,
  onSelect,
}: {
  row: MarketplaceRow;
  isSelected: boolean;
  onSelect(id: string): void;
}) {
  const { t } = useTranslation();
  const state = marketplaceInstallState(row, row.installed);
  // Just the selected row is a tab stop, so Tab leaves the list after one step and the arrow keys
  // move within it. `data-skill-id` is how the tab's key handler recognizes that Enter was pressed
  // on a row.
  return (
    <button
      type="button"
      ref={isSelected ? keepInView : undefined}
      className={styles.row}
      data-skill-id={row.id}
      aria-current={isSelected}
      tabIndex={isSelected ? 0 : -1}
      onClick={() => onSelect(row.id)}
    >
      <span className={parts.line}>
        <strong className={parts.cut}>{row.name}</strong>
        {state === "installed" && (
          <Badge tone="accent">
            <CheckIcon size={11} />
            {t("settings:skills.preview.ribbon.installed")}
          </Badge>
        )}
        {state === "update" && (
          <Badge tone="warning">
            {t("settings:marketplaceSkillList.updateTo", {
              version: row.version ?? t("settings:skills.list.versionNew"),
            })}
          </Badge>
        )}
      </span>
      <span className={`${parts.line} ${parts.text}`}>
        <span className={`${parts.grow} ${parts.cut}`}>{row.author ?? row.ownerRepo}</span>
        {row.installs !== undefined && (
          <>
            <DownloadIcon size={12} />
            {formatInstallCount(row.installs)}
          </>
        )}
      </span>
    </button>
  );
}

interface ListProps {
  installed: MarketplaceRow[];
  other: MarketplaceRow[];
  /**
   * Must be the id of a row and not a skill name, since it is compared with `row.id`.
   */
  selectedId: string | undefined;
  onSelect(id: string): void;
}

export function MarketplaceSkillList({ installed, other, selectedId, onSelect }: ListProps) {
  const { t } = useTranslation();
  const { query, results, featured, loading, loadingMore, hasMore, error } = useMarketplaceStore();
  // False during a first load and after an error, so neither the button for more nor the empty
  // state appears next to skeletons or an error note.
  const isSettled = !loading && !error;
  // Returns a flat array of a keyed heading and keyed rows, so that two groups can be spread into
  // one list. An empty group returns nothing, which leaves out its heading too. The ids have to be
  // unique across both groups.
  const group = (title: string, rows: MarketplaceRow[]) =>
    rows.length
      ? [
          <Heading key={title}>{`${title} (${rows.length})`}</Heading>,
          ...rows.map((row) => (
            <MarketplaceResultRow
              key={row.id}
              row={row}
              isSelected={row.id === selectedId}
              onSelect={onSelect}
            />
          )),
        ]
      : [];
  // The skeletons depend on `other` alone, so installed rows stay visible above them during a
  // load. The empty state needs both groups to be empty: two matching installed skills without any
  // results show no message. When nothing more can be loaded, the button stays, disabled, and
  // gives the total.
  return (
    <div className={styles.list}>
      <MarketplaceErrorState installedCount={installed.length} />
      {/* Both groups are in one list, so that a row keeps the focus when it's installed. */}
      {[
        ...group(t("settings:skills.preview.ribbon.installed"), installed),
        ...group(t(`settings:skills.list.${featured ? "featured" : "results"}`), other),
      ]}
      {loading &&
        other.length === 0 &&
        SKELETON_ROWS.map((index) => (
          <div key={index} className={styles.placeholder}>
            <SkeletonBar width={50 + ((7 * index) % 25)} />
            <SkeletonBar width={30 + ((11 * index) % 20)} />
          </div>
        ))}
      {isSettled && results.length > 0 && (
        <Button disabled={!hasMore} busy={loadingMore} onClick={loadMoreMarketplace}>
          {hasMore
            ? t(loadingMore ? "settings:skills.list.loadingMore" : "common:buttons.loadMore")
            : t("settings:marketplaceSkillList.allLoaded", { count: results.length })}
        </Button>
      )}
      {isSettled && installed.length + other.length === 0 && (
        <EmptyState
          title={
            query
              ? t("settings:marketplaceSkillList.noSkillsMatch", { query })
              : t("settings:skills.list.emptyNoSkills")
          }
          detail={t(
            query ? "settings:skills.list.emptySearchHint" : "settings:skills.list.emptyNoSkillsHint",
          )}
        />
      )}
    </div>
  );
}
