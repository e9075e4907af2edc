/*
 * Sorts a provider's models by one column and works out the next sort state after a click on a
 * header. The result is a list of positions, so the models themselves are neither moved nor
 * copied.
 */
import type { ProviderModel } from "../../../../contract";
import { costRating, intelligenceRating, type PriceScale } from "./ratings";

export type SortColumn = "name" | "endpoint" | "temperature" | "context" | "intelligence" | "cost";

/** The sorted column. Only one table is sorted at a time. */
export interface SortState {
  providerId: string;
  column: SortColumn;
  direction: "asc" | "desc" | "default";
}

const NEXT = { asc: "desc", desc: "default", default: "asc" } as const;

/**
 * Repeated clicks on a column go from ascending to descending to list order. Another column or
 * another provider's table starts at ascending.
 */
export const nextSort = (sort: SortState | null, providerId: string, column: SortColumn): SortState => ({
  providerId,
  column,
  direction: sort?.providerId === providerId && sort.column === column ? NEXT[sort.direction] : "asc",
});

/** The positions of the models in sorted order. Models without a value come last. */
export function sortModels(
  models: readonly ProviderModel[],
  { column, direction }: Pick<SortState, "column" | "direction">,
  { byWireName, scale }: { byWireName: boolean; scale: PriceScale | null },
): number[] {
  const readers: Record<SortColumn, (model: ProviderModel) => string | number | undefined> = {
    name: ({ name, displayName }) => (byWireName ? name : displayName || name),
    endpoint: (model) => model.apiEndpoint,
    temperature: (model) => model.temperature,
    context: (model) => model.max_tokens,
    intelligence: intelligenceRating,
    cost: (model) => costRating(model, scale),
  };
  const positions = [...models.keys()];
  if (direction === "default") return positions;
  const sign = direction === "asc" ? 1 : -1;
  const values = models.map(readers[column]);
  return positions.sort((first, second) => {
    const [a, b] = [values[first], values[second]];
    // Equal values keep their list order, because the sort is stable.
    if (a === b) return 0;
    // Returned without the sign, so missing values stay last when descending too.
    if (a === undefined || a === "") return 1;
    if (b === undefined || b === "") return -1;
    return sign * (typeof a === "number" ? a - (b as number) : byText.compare(a, b as string));
  });
}

/**
 * Compares digits as numbers, so "m-4" comes before "m-10", and ignores case and accents.
 */
const byText = new Intl.Collator(undefined, { numeric: true, sensitivity: "base" });
