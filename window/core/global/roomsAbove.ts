import type { CompanionResponseMode, ModelSelection, WorkspaceMode } from "../../../contract";
import { createNeeds } from "../needs";

/** What the settings set in motion in rooms above this one. */
interface CoreNeeds {
  /** the model requests under way in this window */
  liveModelRequests(): { requestId: string; sessionId: string; preset?: ModelSelection }[];
  /** a short notice that goes away by itself */
  showTransientToast(kind: "info", text: string): void;
  /** remembers the open project of one mode and opens the other's */
  applyWorkspaceModeSwitch(mode: WorkspaceMode, previous: WorkspaceMode): void;
  setCompanionResponseMode(mode: CompanionResponseMode): void;
  /** hides the companion's corner for good */
  retireCompanionCorner(): void;
}

const above = createNeeds<CoreNeeds>("core");
export const { needs } = above;
export const connectCore = above.connect;
