import { followPermissions } from "./permissions/followPermissions";
import { useSubagentPermissionStore } from "./subagents/subagentPermissionStore";

/** Listens for the questions of agents as long as the window is open, whether or not a view shows them. */
export function followAgents(): void {
  followPermissions();
  useSubagentPermissionStore.getState().ensureListener();
}
