/*
 * Opens the "graph" tab, and reports no selected state for its button.
 */
import { useTabActions } from "../../chat";
import type { RailAction } from "./railEntry";

export function useCodeMapAction(): RailAction {
  const { openSingletonTab } = useTabActions();
  return { onClick: () => openSingletonTab("graph") };
}
