/*
 * Draws a provider's models as a sortable table in which only the rows near the visible area
 * exist. Rows pass through two steps: useRowOrder turns the sort state into positions in
 * provider.models, and the virtualizer picks which of those positions to draw. Margins around the
 * table stand in for the rows left out. The parent holds the sort state, while the global store
 * signals that a model was added, which makes the table scroll to it and mark its row as new.
 */
import { useVirtualizer } from "@tanstack/react-virtual";
import { useEffect, useMemo, useRef, useState } from "react";
import type { ModelProvider } from "../../../../contract";
import { useGlobalStore, useProviders } from "../../../core";
import { useTranslation } from "../../../i18n";
import { ChevronDownIcon, ChevronUpIcon } from "../../../kit";
import { wasAddedHere } from "../providerActions";
import { columnsFor, isEditable } from "./columns";
import { ModelCells } from "./ModelCells";
import styles from "./ProviderModelTable.module.css";
import { makePriceScale, type PriceScale } from "./ratings";
import { type SortColumn, type SortState, sortModels } from "./sortModels";

interface ProviderModelTableProps {
  provider: ModelProvider;
  sort: SortState | null;
  onSort: (column: SortColumn) => void;
}

const MIN_NAME_WIDTH = 200;
const ROW_HEIGHT = 34;
const MARKS = { asc: <ChevronUpIcon size={12} />, desc: <ChevronDownIcon size={12} />, default: "" };

/** The table of a provider's models. Only the rows in view are drawn, because some providers list hundreds. */
export function ProviderModelTable({ provider, sort, onSort }: ProviderModelTableProps) {
  const { t } = useTranslation();
  const scroller = useRef<HTMLDivElement>(null);
  const providers = useProviders();
  const canEdit = isEditable(provider);
  // Built from all providers, so a cost rating means the same in every table. Editable tables have
  // no cost column and need no scale.
  const scale = useMemo(() => (canEdit ? null : makePriceScale(providers)), [canEdit, providers]);
  // The sort state is shared between tables; one that belongs to another provider leaves this
  // table in list order.
  const ownSort = sort?.providerId === provider.id ? sort : null;
  const order = useRowOrder(provider, ownSort, scale);
  const columns = columnsFor(provider);
  const virtual = useVirtualizer({
    count: order.length,
    // Read through a function because the ref is still null during the first render.
    getScrollElement: () => scroller.current,
    // Must match the height set on each row, or the margins and scroll positions drift.
    estimateSize: () => ROW_HEIGHT,
    overscan: 6,
  });
  const addedId = useAddedModel(provider, () => virtual.scrollToIndex(order.length - 1));
  const rows = virtual.getVirtualItems();
  // Going backwards lets earlier models overwrite later ones. For the names A, B, A, the entry for
  // A ends up as the first model, so only the third counts as a duplicate. List order decides, not
  // the sorted order.
  const firstOfName = new Map(provider.models.toReversed().map((model) => [model.name, model]));
  const minWidth = columns.reduce((sum, { width = MIN_NAME_WIDTH }) => sum + width, 0);
  // With 300 rows of 34 px and rows 10 to 30 drawn, 340 px go above and 10200 - 1054 = 9146 px
  // below, so the scrollbar fits the whole list.
  const above = rows[0]?.start ?? 0;
  const below = virtual.getTotalSize() - (rows.at(-1)?.end ?? 0);

  return (
    <div ref={scroller} className={styles.scroller}>
      <table
        className={styles.table}
        aria-rowcount={order.length + 1}
        style={{ minWidth, marginTop: above, marginBottom: below }}
      >
        <thead>
          <tr>
            {columns.map(({ id, sort: column, header, hover, width }) => (
              <th
                key={id}
                title={hover && t(hover)}
                style={{ width }}
                aria-sort={ownSort && ownSort.column === column ? SORT_NAMES[ownSort.direction] : undefined}
              >
                {column && header ? (
                  <button
                    type="button"
                    className={styles.sort}
                    onClick={() => {
                      onSort(column);
                      // Sorting puts other models at the top, so the view goes back there.
                      virtual.scrollToOffset(0);
                    }}
                  >
                    {t(header)}
                    {ownSort?.column === column && MARKS[ownSort.direction]}
                  </button>
                ) : (
                  header && t(header)
                )}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(({ index }) => {
            // The virtualizer's index counts displayed rows; order maps it to the place in the
            // provider's list.
            const model = provider.models[order[index]];
            return (
              <tr key={model.id} aria-rowindex={index + 2} style={{ height: ROW_HEIGHT }}>
                <ModelCells
                  columns={columns}
                  isEditable={canEdit}
                  providerId={provider.id}
                  providerName={provider.name}
                  model={model}
                  isNew={model.id === addedId}
                  isDuplicate={firstOfName.get(model.name) !== model}
                  scale={scale}
                />
              </tr>
            );
          })}
        </tbody>
      </table>
    </div>
  );
}

const SORT_NAMES = { asc: "ascending", desc: "descending", default: "none" } as const;

/** The id of the model that the user has just added, once its row is shown. */
function useAddedModel({ id, models }: ModelProvider, show: () => void): string | undefined {
  const isAdding = useGlobalStore((state) => state.isAddingModel[id] === true);
  const [addedId, setAddedId] = useState<string>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once for each added model
  useEffect(() => {
    const newest = models.at(-1);
    // The newest model is expected at the end of the list. The effect depends on the flag alone,
    // so the model must already be there when the flag turns true.
    if (!isAdding || !newest || !wasAddedHere(newest.id)) return;
    const { isAddingModel, setIsAddingModel } = useGlobalStore.getState();
    // Clearing the flag lets the next added model turn it on again and rerun the effect. The map
    // is read fresh, so the flags of other providers survive.
    setIsAddingModel({ ...isAddingModel, [id]: false });
    setAddedId(newest.id);
    show();
  }, [isAdding]);
  return addedId;
}

/** The order of the rows, as positions in `provider.models`. Editing a row doesn't move it. */
function useRowOrder(provider: ModelProvider, sort: SortState | null, scale: PriceScale | null): number[] {
  // Changes when models are added, removed or moved, but not when a field is edited. The stored
  // positions therefore stay valid, and a row doesn't jump away while the user types in the sorted
  // column.
  const ids = provider.models.map(({ id }) => id).join(" ");
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  return useMemo(
    () =>
      sort
        ? sortModels(provider.models, sort, { byWireName: isEditable(provider), scale })
        : [...provider.models.keys()],
    [ids, sort],
  );
}
