import type { ComponentType } from "react";
import type { TextKey } from "../../i18n";
import type { Icon } from "../../kit";

interface RailFace {
  id: string;
  /** at which end of the rail the button is */
  group: "top" | "bottom";
  /** the tooltip */
  title: TextKey;
  /** the accessible name, if it says more than the tooltip */
  label?: TextKey;
  icon: Icon;
  /** shown over the button's corner, usually a `RailBadge` */
  Badge?: ComponentType;
  /** only for buttons that aren't always shown */
  useIsOffered?: () => boolean;
}

export interface RailAction {
  selected?: boolean;
  /** only for buttons that switch something on and off */
  pressed?: boolean;
  /** the accessible name, while it says more than usual */
  label?: string;
  onClick: () => void;
}

/** A button that opens its panel beside the rail. */
export interface PanelEntry extends RailFace {
  Panel: ComponentType;
  /** only for buttons that do more than open the panel */
  useAction?: () => RailAction;
}

/** A button without a panel, which opens a tab, a dialog or the terminal. */
interface ActionEntry extends RailFace {
  useAction: () => RailAction;
}

export type RailEntry = PanelEntry | ActionEntry;
