import type { ComponentType } from "react";
import type { TextKey } from "../../i18n";
import type { Icon } from "../../kit";

interface RailFace {
  id: string;
  /** which end of the rail it stands at */
  group: "top" | "bottom";
  /** its tooltip */
  title: TextKey;
  /** its name, where that says more than the tooltip */
  label?: TextKey;
  icon: Icon;
  /** drawn over the button's corner, usually a `RailBadge` */
  Badge?: ComponentType;
  /** for a button that isn't always there */
  useIsOffered?: () => boolean;
}

export interface RailAction {
  selected?: boolean;
  /** for a button that switches something on and off */
  pressed?: boolean;
  /** its name, while that says more than usual */
  label?: string;
  onClick: () => void;
}

/** A button that shows its panel beside the rail. */
export interface PanelEntry extends RailFace {
  Panel: ComponentType;
  /** for a button that does more than show it */
  useAction?: () => RailAction;
}

/** A button that does something else: opens a tab, a dialog, the terminal. */
interface ActionEntry extends RailFace {
  useAction: () => RailAction;
}

export type RailEntry = PanelEntry | ActionEntry;
