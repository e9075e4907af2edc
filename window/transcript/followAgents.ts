import { followPermissions } from "./permissions/followPermissions";
import { useSubagentPermissionStore } from "./subagents/subagentPermissionStore";

/** Hears what agents ask, for as long as the window is open, whether a view shows it or not. */
export function followAgents(): void {
  followPermissions();
  useSubagentPermissionStore.getState().ensureListener();
}
