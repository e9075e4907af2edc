/*
 * Defines which columns a provider's table has, depending on whether its models can be edited and
 * whether it is local. The table takes headers, widths and sortability from these definitions, and
 * the cells choose their content by column id.
 */
import type { ModelProvider } from "../../../../contract";
import type { TextKey } from "../../../i18n";
import type { SortColumn } from "./sortModels";

export interface Column {
  id: SortColumn | "maxOutput" | "api" | "remove" | "reasoning";
  /**
   * Without it, the header is plain text and not a button.
   */
  sort?: SortColumn;
  header?: TextKey;
  hover?: TextKey;
  /** in px; a column without a width takes the remaining space */
  width?: number;
}

/** Whether the user can edit the provider's models. */
export const isEditable = ({ isLocal, isPredefined }: ModelProvider): boolean =>
  Boolean(isLocal) || !isPredefined;

const NAME: Column = { id: "name", sort: "name", header: "settings:models.table.header.modelName" };
const CONTEXT: Column = {
  id: "context",
  sort: "context",
  header: "settings:models.table.header.context",
  width: 96,
};

/**
 * "reasoning" has no sort key, as sortModels has no reader for it.
 */
const CATALOGUE_COLUMNS: Column[] = [
  NAME,
  {
    id: "intelligence",
    sort: "intelligence",
    header: "settings:models.table.header.intelligence",
    hover: "settings:models.table.tooltip.higherIsBetter",
    width: 128,
  },
  {
    id: "cost",
    sort: "cost",
    header: "settings:models.table.header.cost",
    hover: "settings:models.table.tooltip.lowerIsBetter",
    width: 112,
  },
  {
    id: "reasoning",
    header: "settings:models.table.header.reasoning",
    hover: "settings:models.table.tooltip.extendedThinking",
    width: 104,
  },
  CONTEXT,
];

const TEMPERATURE: Column = {
  id: "temperature",
  sort: "temperature",
  header: "settings:model.temperature.label",
  width: 118,
};
const MAX_OUTPUT: Column = { id: "maxOutput", header: "settings:models.table.header.maxOutput", width: 100 };
const REMOVE: Column = { id: "remove", width: 40 };

/**
 * Only local models have an address field in the table, and only custom ones a protocol choice.
 */
const LOCAL_COLUMNS: Column[] = [
  NAME,
  { id: "endpoint", sort: "endpoint", header: "settings:models.table.header.baseAddress", width: 200 },
  TEMPERATURE,
  CONTEXT,
  MAX_OUTPUT,
  REMOVE,
];

const CUSTOM_COLUMNS: Column[] = [
  NAME,
  TEMPERATURE,
  CONTEXT,
  MAX_OUTPUT,
  {
    id: "api",
    header: "settings:models.table.header.api",
    hover: "settings:models.table.tooltip.apiCompatibility",
    width: 128,
  },
  REMOVE,
];

/**
 * Returns the shared arrays and not copies, so the memoized ModelCells gets the same columns on
 * each render.
 */
export function columnsFor(provider: ModelProvider): readonly Column[] {
  if (!isEditable(provider)) return CATALOGUE_COLUMNS;
  return provider.isLocal ? LOCAL_COLUMNS : CUSTOM_COLUMNS;
}
