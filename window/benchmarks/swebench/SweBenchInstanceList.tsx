/*
 * Lets the user filter, select and inspect benchmark instances. Filters, options and the selection
 * live in the picker passed in as a prop; controls send it partial filter changes or a complete
 * new selection. The matching instances are drawn by a virtualized list, which keeps only the rows
 * near the visible part in the DOM. That list has its own state for the expanded cards and opens a
 * card by itself when the preparation of its instance begins.
 */
import { useVirtualizer } from "@tanstack/react-virtual";
import { useEffect, useRef, useState } from "react";
import type { PreparationProgress } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Button, ChevronDownIcon, Popover, SearchBox, Select, Spinner } from "../../kit";
import shared from "../benchmarks.module.css";
import { Section, TickBox } from "../parts";
import { SweBenchInstanceCard } from "./SweBenchInstanceCard";
import styles from "./swebench.module.css";
import { type InstancePicker, toggled } from "./useInstancePicker";

interface Props {
  picker: InstancePicker;
  preparing: Map<string, PreparationProgress>;
}

/**
 * The first item of each pair names both the filter and its list of options. The second is the
 * text for no restriction, which is stored as an empty string.
 */
const SELECTS = [
  ["repo", "settings:benchmark.allRepositories"],
  ["language", "settings:benchmark.allLanguages"],
] as const;
/**
 * Paired in the same way, but these filters hold a list of chosen values instead of a single one.
 */
const DROPDOWNS = [
  ["specificities", "settings:benchmark.specificityLabel"],
  ["categories", "settings:benchmark.categoriesLabel"],
] as const;

export function SweBenchInstanceList({ picker, preparing }: Props) {
  const { t } = useTranslation();
  // Select all passes exactly the filtered ids, so instances selected earlier but hidden by the
  // current filter drop out of the selection.
  const { filters, filter, options, isLoading, filteredInstances, selected, setSelected } = picker;
  const search = t("settings:benchmark.searchInstancesPlaceholder");
  return (
    <Section title={t("settings:benchmark.selectInstancesTitle")}>
      <div className={styles.filters}>
        <SearchBox
          label={search}
          value={filters.search}
          onChange={(event) => filter({ search: event.target.value })}
        />
        {SELECTS.map(([name, all]) => (
          <Select
            key={name}
            aria-label={t(all)}
            value={filters[name]}
            onChange={(event) => filter({ [name]: event.target.value })}
          >
            <option value="">{t(all)}</option>
            {options[name]?.map((option) => (
              <option key={option}>{option}</option>
            ))}
          </Select>
        ))}
        <Button disabled={isLoading} onClick={picker.refreshInstances}>
          {t(isLoading ? "common:status.loading" : "common:buttons.refresh")}
        </Button>
      </div>
      <div className={shared.row}>
        {t("settings:benchmark.filterByLabel")}
        {DROPDOWNS.map(([name, label]) => (
          <SweBenchFilterDropdown
            key={name}
            label={t(label)}
            options={options[name] ?? []}
            chosen={filters[name]}
            onChange={(chosen) => filter({ [name]: chosen })}
          />
        ))}
      </div>
      <div className={shared.row}>
        <span className={shared.grows} role="status">
          {t("settings:runSweBenchmark.instancesSelectedCount", {
            count: filteredInstances.length,
            selected: selected.length,
          })}
        </span>
        <Button
          variant="quiet"
          onClick={() => setSelected(filteredInstances.map(({ instance_id }) => instance_id))}
        >
          {t("common:buttons.selectAll")}
        </Button>
        <Button variant="quiet" onClick={() => setSelected([])}>
          {t("common:buttons.deselectAll")}
        </Button>
      </div>
      {isLoading || !filteredInstances.length ? (
        <div className={`${styles.frame} ${styles.vacant}`}>
          {isLoading && <Spinner />}
          {t(isLoading ? "settings:benchmark.loadingInstances" : "settings:benchmark.noInstancesFound")}
        </div>
      ) : (
        <Rows picker={picker} preparing={preparing} />
      )}
    </Section>
  );
}

function Rows({ picker: { filteredInstances, selected, setSelected }, preparing }: Props) {
  const frame = useRef<HTMLDivElement>(null);
  // Kept by id, so a card stays expanded when it scrolls out and its element is removed. The state
  // is lost when this component unmounts, as it does during loading or when no instance matches.
  const [expanded, setExpanded] = useState<string[]>([]);
  // A string of the ids, such as "a\nb", compares by value. The effect therefore runs when the set
  // of ids changes, not on every progress step, which would reopen cards the user has closed
  // meanwhile.
  const preparingIds = [...preparing.keys()].join("\n");
  useEffect(() => {
    // The Set avoids duplicates: toggling adds or removes an id on the assumption that it is
    // listed once.
    if (preparingIds) setExpanded((ids) => [...new Set([...ids, ...preparingIds.split("\n")])]);
  }, [preparingIds]);
  const rows = useVirtualizer({
    count: filteredInstances.length,
    getScrollElement: () => frame.current,
    // Measured heights are stored under this key. With the instance id, they follow the instance
    // when filtering moves it to another index.
    getItemKey: (index) => filteredInstances[index].instance_id,
    // Only a first guess in pixels. Each rendered row is measured through its ref, which finds the
    // row by data-index, so expanded cards get their real height and the rows after them shift.
    estimateSize: () => 62,
    overscan: 5,
  });
  return (
    <div ref={frame} className={styles.frame}>
      <div className={styles.rows} style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ key, index, start }) => {
          const instance = filteredInstances[index];
          const id = instance.instance_id;
          return (
            <div key={key} ref={rows.measureElement} data-index={index} style={{ top: start }}>
              <SweBenchInstanceCard
                instance={instance}
                selected={selected.includes(id)}
                expanded={expanded.includes(id)}
                preparation={preparing.get(id)}
                onSelect={() => setSelected(toggled(selected, id))}
                onExpand={() => setExpanded(toggled(expanded, id))}
              />
            </div>
          );
        })}
      </div>
    </div>
  );
}

/**
 * The chosen values belong to the caller, and each tick reports the complete new list. The button
 * shows the count, as in "Label (2)", or a text for all if nothing is chosen.
 */
function SweBenchFilterDropdown({
  label,
  options,
  chosen,
  onChange,
}: {
  label: string;
  options: string[];
  chosen: string[];
  onChange(chosen: string[]): void;
}) {
  const { t } = useTranslation();
  // Doubles as the open state: the popover is shown while there is a rectangle. It is measured at
  // the click, so each opening uses the button's current position.
  const [anchor, setAnchor] = useState<DOMRect>();
  return (
    <>
      <Button
        aria-expanded={Boolean(anchor)}
        onClick={(event) => setAnchor(event.currentTarget.getBoundingClientRect())}
      >
        {chosen.length ? `${label} (${chosen.length})` : t("settings:runSweBenchmark.allOf", { label })}
        <ChevronDownIcon size={14} />
      </Button>
      {anchor && (
        <Popover
          anchorRect={anchor}
          align="start"
          onClose={() => setAnchor(undefined)}
          className={styles.dropdown}
        >
          {chosen.length > 0 && (
            <Button variant="quiet" onClick={() => onChange([])}>
              {t("common:buttons.clearAll")}
            </Button>
          )}
          {options.map((option) => (
            <TickBox
              key={option}
              label={option}
              value={chosen.includes(option)}
              onChange={() => onChange(toggled(chosen, option))}
            />
          ))}
          {!options.length && t("settings:benchmark.noOptions")}
        </Popover>
      )}
    </>
  );
}
