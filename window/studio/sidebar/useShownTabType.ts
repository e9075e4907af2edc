import { type TabType, useTabStore } from "../../chat";
import { useStudioPage } from "../store/studioProjectsStore";

/** The kind of the active tab, unless a page covers it. */
export function useShownTabType(): TabType | undefined {
  const type = useTabStore(({ tabs, activeTabId }) => tabs.find(({ id }) => id === activeTabId)?.type);
  return useStudioPage() === "none" ? type : undefined;
}
