/*
 * Connects two events of a talk: a request for a workspace starts the set-up, and the end of the
 * conversation opens the result. Both handlers share `isStarted` and `made`, which belong to this
 * one talk. The outcome of the set-up goes to the model as a note, so that it can tell the user
 * and wrap up. Without a workspace, the end leads straight to `onComplete`.
 */
import type { WorkspaceSetup } from "../../../contract";
import { getHostErrorMessage, getProjectStoreState, useGlobalStore } from "../../core";
import { buildOnboardingFactsFromSlots } from "../facts/onboardingFacts";
import { saveProjectOnboardingFacts } from "../facts/storedCopies";
import { activeModels } from "../session/activeModels";
import type { OnboardingTalk } from "./OnboardingTalk";
import { prepareSetupChat } from "./setupHandoff";

/**
 * Creates a workspace when the host reports that the user wants one, and opens it at the end of the conversation. The
 * first run also switches to the layout that suits the work.
 */
export function followWorkspace(talk: OnboardingTalk, isFirstRun: boolean, onComplete: () => void): void {
  const api = window.profileAPI;
  let isStarted = false;
  let made: WorkspaceSetup | undefined;

  async function setUp(description: string): Promise<void> {
    // Set before the first `await`, so a second request during the set-up starts nothing.
    isStarted = true;
    talk.store.setState({ isSettingUp: true });
    made = await api
      .setupWorkspace({ modelPreset: activeModels().mainPreset, q1Answer: description })
      .catch((error) => ({ ok: false, error: getHostErrorMessage(error) }));
    // A decision keeps this true, so no second workspace is made. Without one it becomes false,
    // and the next request can try another description.
    isStarted = made.decision !== undefined;
    talk.store.setState({ error: made.error, isSettingUp: isStarted });
    talk.note(
      made.decision
        ? `SYSTEM_STATUS: WORKSPACE_READY. The workspace is set up at ${made.decision.projectPath}. Voice ONE short confirmation line (e.g. "you're all set, opening it now") and then call wrap_up({ reason: "workspace_ready" }).`
        : `SYSTEM_STATUS: WORKSPACE_FAILED. The planner could not create a workspace (reason: ${made.error ?? "unknown"}). Tell the user briefly, offer to try a different description, or call wrap_up({ reason: "workspace_skipped" }) if they want to skip.`,
    );
  }

  talk.on(api.onRealtimeOnboardingWorkspaceRequest, ({ callId, args }) => {
    // Repeated requests are answered too. The answer doesn't wait for the set-up, whose result
    // follows as a note.
    talk.send(api.realtimeOnboardingToolResult, { callId, output: { ok: true, status: "starting" } });
    if (!isStarted) void setUp(args.description);
  });
  talk.on(api.onRealtimeOnboardingComplete, async ({ state }) => {
    talk.end();
    const { projectPath, workspaceMode } = made?.decision ?? {};
    if (projectPath) {
      if (isFirstRun && workspaceMode === "studio") {
        // The layout changes only if the host has adopted the folder. After a failure it stays as
        // it is, and the project is still opened.
        const adopted = await window.hostAPI.studioAdoptFolder(projectPath).catch(() => null);
        if (adopted?.ok) useGlobalStore.getState().setWorkspaceMode(workspaceMode);
      }
      saveProjectOnboardingFacts(projectPath, buildOnboardingFactsFromSlots(state.filledSlots));
      if (made?.setupChat) await prepareSetupChat({ projectPath, ...made.setupChat });
      // The project becomes the current one only after its first chat has been prepared.
      getProjectStoreState()?.setCurrentPath(projectPath);
    }
    onComplete();
  });
}
