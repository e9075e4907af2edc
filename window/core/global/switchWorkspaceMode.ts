import type { WorkspaceMode } from "../../../contract";
import { needs } from "./roomsAbove";
import { useGlobalStore } from "./store";

/** Switches the workspace mode, and shows what the window last showed in it. */
export function switchWorkspaceMode(mode: WorkspaceMode): void {
  const { workspaceMode: previous, setWorkspaceMode } = useGlobalStore.getState();
  if (mode === previous) return;
  setWorkspaceMode(mode);
  needs.applyWorkspaceModeSwitch(mode, previous);
}
