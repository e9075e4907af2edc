import type { ComponentType } from "react";
import type { Tab, TabStoreState, TabType } from "../../chat";

export interface TabViewProps {
  paneId: string;
  tab: Tab;
}

export interface StayingTabViewProps {
  paneId: string;
  /** absent while the pane shows another kind of tab */
  tab: Tab | undefined;
}

/** How a pane draws its tabs of one kind. It has one view for them all, which is given the shown tab. */
export type TabKind =
  | { View: ComponentType<TabViewProps>; stays?: undefined; takesOver?: undefined }
  | {
      View: ComponentType<StayingTabViewProps> & { load?(): Promise<unknown> };
      /** The view is hidden, not taken away: while the pane has a tab of its kind, or always. */
      stays: "whileOpen" | "always";
      /** It also draws this tab of another kind, in place of that kind's own view. */
      takesOver?(tab: Tab, tabs: TabStoreState): boolean;
    };

export type TabKinds = Partial<Record<TabType, TabKind>>;
