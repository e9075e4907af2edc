/*
 * Offers the host's functions for benchmark runs and for SWE-bench sessions as two separate
 * objects. Most members are request functions for one channel each. Events come in pairs, where
 * the `on` member adds a listener and the `off` member removes it, both taken from the same
 * object. A few notifications to the host go through `message` instead of `request`.
 */
import type { Channels } from "../channels";

/**
 * The helpers are taken out of the Channels object, so they must work without `this`.
 */
export function benchmarkMembers({ request, message, bare }: Channels) {
  // Each of these objects is created once per channel, so that the `on` and `off` members below
  // work on the same one. To remove a listener, pass the same function that was added.
  const runStatus = bare("benchmark:run-status");
  const caseStatus = bare("benchmark:case-status");
  // This channel and the next belong to `automation:`, but their listeners are offered in
  // `benchmark`, under names with "Automation" in them.
  const artifactChat = bare("automation:run-artifact-chat");
  const followup = bare("automation:send-followup-prompt");
  // The last three events are the ones offered in `sweBench`.
  const pullProgress = bare("swe-bench:pull-progress");
  const sessionProgress = bare("swe-bench:session-progress");
  const sessionStarted = bare("swe-bench:session-started");
  // The two groups stay nested, so `getRun` is reached as `benchmark.getRun` and can't clash with
  // a member of the other group.
  return {
    benchmark: {
      createRun: request("benchmark:createRun"),
      updateRunStatus: request("benchmark:updateRunStatus"),
      appendCase: request("benchmark:appendCase"),
      updateCase: request("benchmark:updateCase"),
      writeArtifact: request("benchmark:writeArtifact"),
      getRuns: request("benchmark:getRuns"),
      getRun: request("benchmark:getRun"),
      pauseRun: request("benchmark:pauseRun"),
      resumeRun: request("benchmark:resumeRun"),
      stopRun: request("benchmark:stopRun"),
      deleteRun: request("benchmark:deleteRun"),
      listArtifacts: request("benchmark:listArtifacts"),
      runArtifact: request("benchmark:runArtifact"),
      onRunStatus: runStatus.add,
      offRunStatus: runStatus.remove,
      onCaseStatus: caseStatus.add,
      offCaseStatus: caseStatus.remove,
      onAutomationRunArtifactChat: artifactChat.add,
      offAutomationRunArtifactChat: artifactChat.remove,
      onAutomationSendFollowupPrompt: followup.add,
      offAutomationSendFollowupPrompt: followup.remove,
      // Bundles its arguments into one object: `artifactFinished("r1", 3)` passes on `{ runUid:
      // "r1", caseId: 3 }`.
      artifactFinished: (runUid: string, caseId: number) =>
        message("automation:artifact-finished")({ runUid, caseId }),
      // `success` is fixed to true, so call this only once the context files really are ready. A
      // failure can't be reported through it.
      contextReady: (chatId: string) => message("automation:context-files-ready")({ chatId, success: true }),
    },
    sweBench: {
      getInstances: request("swe-bench:get-instances"),
      getInstance: request("swe-bench:get-instance"),
      getRepositories: request("swe-bench:get-repositories"),
      getLanguages: request("swe-bench:get-languages"),
      getIssueSpecificities: request("swe-bench:get-issue-specificities"),
      getIssueCategories: request("swe-bench:get-issue-categories"),
      refreshInstances: request("swe-bench:refresh-instances"),
      checkDocker: request("swe-bench:check-docker"),
      checkImage: request("swe-bench:check-image"),
      pullImage: request("swe-bench:pull-image"),
      startSession: request("swe-bench:start-session"),
      prepareSession: request("swe-bench:prepare-session"),
      openSessionWindow: request("swe-bench:open-session-window"),
      endSession: request("swe-bench:end-session"),
      getSessions: request("swe-bench:get-sessions"),
      getSession: request("swe-bench:get-session"),
      getPatch: request("swe-bench:get-patch"),
      generatePatchInfo: request("swe-bench:generate-patch-info"),
      getArchivedPatches: request("swe-bench:get-archived-patches"),
      getWorkspaceConfig: request("swe-bench:get-workspace-config"),
      getWorkspaceStats: request("swe-bench:get-workspace-stats"),
      selectWorkspaceDirectory: request("swe-bench:select-workspace-directory"),
      openWorkspaceInFinder: request("swe-bench:open-workspace-in-finder"),
      changeWorkspaceDirectory: request("swe-bench:change-workspace-directory"),
      updateRetentionPolicy: request("swe-bench:update-retention-policy"),
      notifyWorkflowCompleted: message("swe-bench:workflow-completed"),
      onPullProgress: pullProgress.add,
      offPullProgress: pullProgress.remove,
      onSessionProgress: sessionProgress.add,
      offSessionProgress: sessionProgress.remove,
      onSessionStarted: sessionStarted.add,
      offSessionStarted: sessionStarted.remove,
    },
  };
}
