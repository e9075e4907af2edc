import type { ModelPreset, PermissionMode } from "../../../contract";
import type { ApprovedPlan } from "./chatState";

export interface SettingActions {
  setApprovedPlan(sessionId: string, plan: ApprovedPlan, metadata?: Record<string, unknown>): void;
  clearApprovedPlan(sessionId: string): void;
  updateTaskStatus(sessionId: string, taskId: string, status: string, result?: unknown): void;
  moveToNextTask(sessionId: string): void;
  /** a merge preset that isn't given stays as it is */
  setSessionModelPresets(
    sessionId: string,
    mainPreset: ModelPreset | null,
    mergePreset?: ModelPreset | null,
  ): Promise<void>;
  /** answers the mode when it was read from the host by this call */
  ensureChatPermissionsHydrated(sessionId: string): Promise<PermissionMode | undefined>;
}
