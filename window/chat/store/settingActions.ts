/*
 * Changes a chat's approved plan, model presets and permission mode. Plans and presets are put
 * into the window's state first and saved afterwards, so views don't wait for the host.
 * Permissions go the other way: they are read from the host once and then marked as loaded.
 */
import { type ModelPreset, type PermissionMode, resolvePermissionMode } from "../../../contract";
import { attemptStep } from "../attempt";
import { hostAPI } from "../hostAPI";
import { chatPersistence } from "../persistence/chatPersistence";
import type { ApprovedPlan } from "./chatState";
import type { StoreParts } from "./parts";

export interface SettingActions {
  setApprovedPlan(sessionId: string, plan: ApprovedPlan, metadata?: Record<string, unknown>): void;
  clearApprovedPlan(sessionId: string): void;
  updateTaskStatus(sessionId: string, taskId: string, status: string, result?: unknown): void;
  /** without `mergePreset`, the chat's helper model stays the same */
  setSessionModelPresets(
    sessionId: string,
    mainPreset: ModelPreset | null,
    mergePreset?: ModelPreset | null,
  ): Promise<void>;
  /** returns the mode if this call has read it from the host */
  ensureChatPermissionsHydrated(sessionId: string): Promise<PermissionMode | undefined>;
}

export function createSettingActions({ chats }: StoreParts): SettingActions {
  function storePlan(
    sessionId: string,
    plan: ApprovedPlan | null,
    failureText: string,
    metadata?: Record<string, unknown>,
  ): void {
    // A chat that isn't loaded is skipped altogether, so its stored plan isn't changed either.
    if (!chats.stateOf(sessionId)) return;
    chats.patchState(sessionId, { approvedPlan: plan });
    const projectPath = chats.get().getSessionProject(sessionId);
    // Not awaited: callers get no result, and a failed save leaves the new plan in the window.
    if (projectPath)
      void attemptStep(
        () => chatPersistence.saveApprovedPlanForPath(projectPath, sessionId, plan, metadata),
        `${failureText} ${sessionId}`,
      );
  }

  return {
    setApprovedPlan: (sessionId, plan, metadata) =>
      storePlan(sessionId, plan, "[setApprovedPlan] Failed to persist approved plan for session", metadata),
    clearApprovedPlan: (sessionId) =>
      storePlan(sessionId, null, "[clearApprovedPlan] Failed to persist plan deletion for session"),

    updateTaskStatus: (sessionId, taskId, status, result) => {
      const plan = chats.stateOf(sessionId)?.approvedPlan;
      // An unknown task id changes nothing, which also avoids a new plan object and a needless
      // redraw.
      if (!plan?.tasks.some(({ id }) => id === taskId)) return;
      // Without a `result` argument the task keeps the one it had, while null replaces it. The
      // other tasks keep their identity. The new status is put into the window's state and isn't
      // saved here.
      const tasks = plan.tasks.map((task) =>
        task.id === taskId ? { ...task, status, ...(result !== undefined && { result }) } : task,
      );
      chats.patchState(sessionId, { approvedPlan: { ...plan, tasks } });
    },

    setSessionModelPresets: async (sessionId, mainModelPreset, mergeModelPreset) => {
      // An omitted merge preset keeps the current one, but null overwrites it. A null main preset
      // doesn't set the flag, so a later restore may still fill in the stored model.
      chats.patchState(sessionId, {
        mainModelPreset,
        ...(mergeModelPreset !== undefined && { mergeModelPreset }),
        ...(mainModelPreset && { _modelPresetsRestoredOrUserSelected: true }),
      });
      const projectPath = chats.get().getSessionProject(sessionId) ?? "";
      // Only the main preset is passed on for saving; the merge preset changes just the window's
      // state.
      await attemptStep(() =>
        chatPersistence.saveModelPresetsToConfigForPath(projectPath, sessionId, mainModelPreset),
      );
    },

    ensureChatPermissionsHydrated: async (sessionId) => {
      const projectPath = chats.get().getSessionProject(sessionId);
      const { ipc } = hostAPI();
      if (chats.stateOf(sessionId)?._permissionsLoaded || !projectPath || !ipc) return undefined;
      try {
        const stored = await ipc.invoke("chat:loadPermissions", projectPath, sessionId);
        // The loaded flag stays unset here and after an error, so the next call asks the host
        // again instead of settling on a default.
        if (stored.chatRecordMissing) return undefined;
        const permissionMode = resolvePermissionMode(stored);
        chats.get().updateChatState({ permissionMode, _permissionsLoaded: true }, sessionId);
        return permissionMode;
      } catch {
        return undefined;
      }
    },
  };
}
