import type { CompanionResponseMode, ModelSelection, WorkspaceMode } from "../../../contract";
import { createNeeds } from "../needs";

/** Functions of folders that this one can't import. `window/shell/connect.ts` passes them in. */
interface CoreNeeds {
  /** the model requests that are running in this window */
  liveModelRequests(): { requestId: string; sessionId: string; preset?: ModelSelection }[];
  /** shows a short notice that disappears by itself */
  showTransientToast(kind: "info", text: string): void;
  /** remembers which project was open in the previous mode, and opens the new mode's project */
  applyWorkspaceModeSwitch(mode: WorkspaceMode, previous: WorkspaceMode): void;
  setCompanionResponseMode(mode: CompanionResponseMode): void;
  /** hides the companion in the corner for good */
  retireCompanionCorner(): void;
}

const above = createNeeds<CoreNeeds>("core");
export const { needs } = above;
export const connectCore = above.connect;
