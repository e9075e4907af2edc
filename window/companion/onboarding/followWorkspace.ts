import { OUTCOME_SLOT, type WorkspaceSetup } from "../../../contract";
import { getErrorMessage, getProjectStoreState } from "../../core";
import { buildOnboardingFactsFromSlots } from "../facts/onboardingFacts";
import { saveProjectOnboardingFacts } from "../facts/storedCopies";
import { activeModels } from "../session/activeModels";
import type { OnboardingTalk } from "./OnboardingTalk";
import { handOverSetupChat } from "./setupHandoff";

const WANTS_WORKSPACE = [
  /\b(?:open|create|start|make|set\s*up|just give me)\b[^.?!]{0,24}\bwork\s*space\b/i,
  /\b(?:skip|stop)\b[^.?!]{0,30}\b(?:questions?|setup|onboarding)\b/i,
  /\blet['’]?s (?:just )?(?:get started|jump in|dive in)\b/i,
  /\bjust open it\b/i,
];

/** Sets a workspace up when the agent or the user asks for one, and opens it when the talk is complete. */
export function followWorkspace(talk: OnboardingTalk, onComplete: () => void): void {
  const api = window.profileAPI;
  let isStarted = false;
  let focusOutcome = "";
  let made: WorkspaceSetup | undefined;

  async function setUp(description: string): Promise<void> {
    isStarted = true;
    made = await api
      .setupWorkspace({ modelPreset: activeModels().mainPreset, q1Answer: description })
      .catch((error) => ({ ok: false, error: getErrorMessage(error) }));
    isStarted = made.decision !== undefined;
    talk.store.setState({ error: made.error });
    talk.note(
      made.decision
        ? `SYSTEM_STATUS: WORKSPACE_READY. The workspace is set up at ${made.decision.projectPath}. Voice ONE short confirmation line (e.g. "you're all set, opening it now") and then call wrap_up({ reason: "workspace_ready" }).`
        : `SYSTEM_STATUS: WORKSPACE_FAILED. The planner could not create a workspace (reason: ${made.error ?? "unknown"}). Tell the user briefly, offer to try a different description, or call wrap_up({ reason: "workspace_skipped" }) if they want to skip.`,
    );
  }

  talk.on(api.onRealtimeOnboardingFactRecorded, ({ fact: { slot, value } }) => {
    if (slot === OUTCOME_SLOT && typeof value === "string") focusOutcome = value.trim() || focusOutcome;
  });
  talk.on(api.onRealtimeOnboardingWorkspaceRequest, ({ callId, args }) => {
    talk.send(api.realtimeOnboardingToolResult, { callId, output: { ok: true, status: "starting" } });
    if (!isStarted) void setUp(args.description);
  });
  talk.on(api.onRealtimeOnboardingUserTranscript, ({ text }) => {
    // The findings are gone when everything has been forgotten.
    if (talk.store.getState().findings.length === 0) focusOutcome = "";
    if (isStarted || !focusOutcome || !WANTS_WORKSPACE.some((words) => words.test(text))) return;
    talk.note(
      "SYSTEM_STATUS: WORKSPACE_SETUP_ALREADY_STARTED. The user asked to open a workspace and setup is ALREADY running for it. Say ONE short holding line and nothing else — no new questions. Do NOT call setup_workspace.",
    );
    void setUp(focusOutcome);
  });
  talk.on(api.onRealtimeOnboardingComplete, async ({ state }) => {
    talk.end();
    const projectPath = made?.decision?.projectPath;
    if (projectPath) {
      saveProjectOnboardingFacts(projectPath, buildOnboardingFactsFromSlots(state.filledSlots));
      if (made?.setupChat) await handOverSetupChat({ projectPath, ...made.setupChat });
      getProjectStoreState()?.setCurrentPath(projectPath);
    }
    onComplete();
  });
}
