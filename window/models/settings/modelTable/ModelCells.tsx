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
  /** another model before it has the same name */
  isDuplicate: boolean;
  scale: PriceScale | null;
}

interface CellsProps extends ModelRowProps {
  columns: readonly Column[];
  isEditable: boolean;
}

/** Drawn again only when its own model has changed, so that typing stays quick in a long table. */
export const ModelCells = memo(({ columns, isEditable, ...row }: CellsProps) => {
  const Cell = isEditable ? EditableCell : CatalogueCell;
  return columns.map(({ id }) => (
    <td key={id}>
      <Cell column={id} {...row} />
    </td>
  ));
});
