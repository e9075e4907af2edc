import type { ComponentType } from "react";
import type { Tab, TabStoreState, TabType } from "../../chat";

export interface TabViewProps {
  paneId: string;
  tab: Tab;
}

export interface StayingTabViewProps {
  paneId: string;
  /** missing while the pane shows another kind of tab */
  tab: Tab | undefined;
}

/** How a pane shows tabs of one kind. All of these tabs share one view, which gets the current tab. */
export type TabKind =
  | { View: ComponentType<TabViewProps>; stays?: undefined; takesOver?: undefined }
  | {
      View: ComponentType<StayingTabViewProps> & { load?(): Promise<unknown> };
      /**
       * The view is only hidden when the pane shows another kind of tab. "whileOpen" removes it when the pane
       * has no tab of this kind left.
       */
      stays: "whileOpen" | "always";
      /** Whether the view also shows this tab of another kind, in place of the tab's own view. */
      takesOver?(tab: Tab, tabs: TabStoreState): boolean;
    };

export type TabKinds = Partial<Record<TabType, TabKind>>;
