import { useEffect, useState } from "react";
import { type TabStore, useTabStore, useTabStoreContext } from "../../chat";
import { LogCategory, logger } from "../../core";
import { useMainModelPresetOrDefault } from "../../models";
import { type StudioProjectAction, useStudioProjectsStore } from "../store/studioProjectsStore";
import { runProjectAction } from "./runProjectAction";

const LONGEST_WAIT_MS = 2500;

/**
 * Runs the queued action once the window shows the action's project and has loaded its tabs. If the tabs take longer
 * than `LONGEST_WAIT_MS`, the action runs without them.
 */
export function StudioPendingActionRunner() {
  const tabs: TabStore = useTabStoreContext();
  const { currentPath, tabsRestored } = useTabStore(({ currentPath, tabsRestored }) => ({
    currentPath,
    tabsRestored,
  }));
  const action = useStudioProjectsStore(({ pendingAction }) => pendingAction);
  const [overdue, setOverdue] = useState<StudioProjectAction | null>(null);
  const { mainModelPreset } = useMainModelPresetOrDefault();

  useEffect(() => {
    if (!action) return;
    const timer = setTimeout(() => setOverdue(action), LONGEST_WAIT_MS);
    return () => clearTimeout(timer);
  }, [action]);

  useEffect(() => {
    if (!action || action !== useStudioProjectsStore.getState().pendingAction) return;
    if (currentPath !== action.projectPath || !(tabsRestored || overdue === action)) return;
    // Removed before it runs, because it can take as long as a reply. Removing it afterwards could remove the
    // next action.
    useStudioProjectsStore.setState({ pendingAction: null });
    runProjectAction(tabs, action, mainModelPreset ?? undefined).catch((error) =>
      logger.error(LogCategory.CHAT, "[Studio] Pending action {} failed: {}", action.kind, error),
    );
  }, [action, currentPath, tabsRestored, overdue, tabs, mainModelPreset]);

  return null;
}
