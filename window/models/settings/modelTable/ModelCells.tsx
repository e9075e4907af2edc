import { memo } from "react";
import type { ProviderModel } from "../../../../contract";
import { CatalogueCell } from "./CatalogueCell";
import type { Column } from "./columns";
import { EditableCell } from "./EditableCell";
import type { PriceScale } from "./ratings";

export interface ModelRowProps {
  providerId: string;
  providerName: string;
  model: ProviderModel;
  /** the user has just added it */
  isNew: boolean;
  /** an earlier model in the table has the same name */
  isDuplicate: boolean;
  scale: PriceScale | null;
}

interface CellsProps extends ModelRowProps {
  columns: readonly Column[];
  isEditable: boolean;
}

/** Renders again only when its own model changes, so that typing stays fast in a long table. */
export const ModelCells = memo(({ columns, isEditable, ...row }: CellsProps) => {
  const Cell = isEditable ? EditableCell : CatalogueCell;
  return columns.map(({ id }) => (
    <td key={id}>
      <Cell column={id} {...row} />
    </td>
  ));
});
