/*
 * Declares the typed channels between a window and the host for benchmark runs, SWE-bench sessions
 * and background commands, as three maps from a channel name to a function signature. A window
 * calls the requests and gets the return value as the answer; messages go from the page to the
 * host and events come back, both without an answer. Work that outlasts its request is therefore
 * followed through events, and ids in the payloads tie these to the run, case, chat, instance or
 * command concerned.
 */
import type {
  AddContextFilesRequest,
  BenchmarkCase,
  BenchmarkCasePatch,
  BenchmarkCaseStatusEvent,
  BenchmarkRun,
  BenchmarkRunConfig,
  BenchmarkRunDetail,
  BenchmarkRunStatus,
  BenchmarkRunStatusEvent,
  CaseChat,
  FollowupPromptRequest,
  RunArtifactChatRequest,
} from "./benchmarkRuns";
import type {
  DockerStatus,
  PreparationProgress,
  SweBenchEvaluationResult,
  SweBenchInstance,
  SweBenchSessionInfo,
  SweBenchSessionOptions,
  SweBenchSessionStart,
  SweBenchWorkspaceConfig,
  SweBenchWorkspaceStats,
} from "./sweBench";

/** Benchmark runs, the automation of their chats, and commands run in the background for them. */

/** The host uses only the id that a window sends, and looks up the instance itself. */
type NamedInstance = Pick<SweBenchInstance, "instance_id">;

/**
 * The parameters are what a window sends and the return type is what it gets back. A case is
 * changed by its numeric id, but "benchmark:runArtifact" finds it by run, language and slug, the
 * fields that "benchmark:appendCase" takes. "bgcmd:runOnce" answers with the whole output, whereas
 * the output of "bgcmd:runStreaming" arrives as "bgcmd:data" events and ends with "bgcmd:exit". An
 * exit code can be null, so compare it with 0: `!exitCode` holds for both 0 and null.
 */
export interface BenchmarkRequests {
  "benchmark:createRun"(run: BenchmarkRunConfig): BenchmarkRun;
  "benchmark:updateRunStatus"(
    runId: string,
    status: BenchmarkRunStatus,
    details?: { startedAt?: number },
  ): void;
  "benchmark:appendCase"(
    runId: string,
    record: Pick<BenchmarkCase, "language" | "problem_slug">,
  ): BenchmarkCase;
  "benchmark:updateCase"(caseId: number, changes: BenchmarkCasePatch): void;
  "benchmark:writeArtifact"(runId: string, relativePath: string, content: string): void;
  /** newest first */
  "benchmark:getRuns"(): BenchmarkRun[];
  "benchmark:getRun"(runId: string): BenchmarkRunDetail;
  "benchmark:pauseRun"(runId: string): void;
  "benchmark:resumeRun"(runId: string): void;
  "benchmark:stopRun"(runId: string): void;
  "benchmark:deleteRun"(runId: string): void;
  "benchmark:listArtifacts"(runId: string): BenchmarkCase[];
  /** queues one case again */
  "benchmark:runArtifact"(runId: string, language: string, slug: string): void;

  "swe-bench:get-instances"(): SweBenchInstance[];
  "swe-bench:get-instance"(instanceId: string): SweBenchInstance;
  "swe-bench:get-repositories"(): string[];
  "swe-bench:get-languages"(): string[];
  "swe-bench:get-issue-specificities"(): string[];
  "swe-bench:get-issue-categories"(): string[];
  "swe-bench:refresh-instances"(): SweBenchInstance[];
  "swe-bench:check-docker"(): DockerStatus;
  "swe-bench:check-image"(instanceId: string): boolean;
  "swe-bench:pull-image"(instanceId: string): void;
  "swe-bench:start-session"(instance: NamedInstance, options: SweBenchSessionOptions): { sessionId: string };
  "swe-bench:prepare-session"(
    instance: NamedInstance,
    options: SweBenchSessionOptions,
  ): { sessionId: string };
  "swe-bench:open-session-window"(sessionId: string): void;
  "swe-bench:end-session"(sessionId: string): void;
  "swe-bench:get-sessions"(): SweBenchSessionInfo[];
  "swe-bench:get-session"(sessionId: string): SweBenchSessionInfo | null;
  "swe-bench:get-patch"(sessionId: string): string;
  "swe-bench:generate-patch-info"(sessionId: string): { patch: string };
  /** the paths of the stored patches */
  "swe-bench:get-archived-patches"(): string[];
  "swe-bench:get-workspace-config"(): SweBenchWorkspaceConfig;
  "swe-bench:get-workspace-stats"(): SweBenchWorkspaceStats;
  "swe-bench:select-workspace-directory"(): string | null;
  "swe-bench:open-workspace-in-finder"(): void;
  "swe-bench:change-workspace-directory"(folder: string, options?: { migrateExisting?: boolean }): void;
  "swe-bench:update-retention-policy"(policy: object): void;

  "bgcmd:runOnce"(
    command: string,
    options?: { cwd?: string; timeoutMs?: number },
  ): { stdout: string; stderr: string; exitCode: number | null };
  "bgcmd:runStreaming"(command: string, options?: { cwd?: string }): string;
  "bgcmd:kill"(commandId: string): void;
  "builder:getStatus"(): DockerStatus;
  "builder:getBenchmarkDir"(): string | null;
  "builder:isDockerAvailable"(): boolean;
  "builder:isDockerRunning"(): boolean;
  "builder:getEmbeddedAssets"(): string[];
}

/**
 * These report the outcome of work that the page did, such as a chat that an automation event
 * asked for. The sender gets no answer. `success` can only be true in
 * "automation:context-files-ready", so that message has no form for a failure.
 */
export interface BenchmarkMessages {
  "automation:artifact-finished"(artifact: { runUid: string; caseId: number }): void;
  "automation:context-files-ready"(chat: { chatId: string; success: true }): void;
  "automation:followup-finished"(result: { runUid: string; caseId: number; chatId: string }): void;
  /** the page now listens for "swe-bench:session-started" */
  "swe-bench:listening"(): void;
  "swe-bench:workflow-completed"(result: {
    /**
     * The failure report has this and the instance id too, so either outcome can be matched to its
     * chat.
     */
    chatId: string;
    /**
     * Evaluation events carry this id but no chat id, so it's the link between this report and
     * them.
     */
    instanceId: string;
    /**
     * Only the completed report has a folder; code that handles both outcomes can't count on it.
     */
    workDir: string;
    /**
     * Milliseconds: 90 seconds of coding is 90000.
     */
    codingDurationMs: number;
  }): void;
  "swe-bench:workflow-failed"(result: { chatId: string; instanceId: string; error: string }): void;
}

/**
 * Listeners must compare the id in a payload with their own, since events of several instances or
 * commands share one channel. Progress fields lie beside `instanceId`, not in a nested object. An
 * evaluation has separate events for its result and its error, so a view that waits for the end
 * needs to handle both.
 */
export interface BenchmarkEvents {
  "benchmark:run-status"(payload: BenchmarkRunStatusEvent): void;
  "benchmark:case-status"(payload: BenchmarkCaseStatusEvent): void;
  "benchmark:run-deleted"(runUid: string): void;
  "benchmark:close-tab"(payload: CaseChat & { forceClose: boolean }): void;
  "benchmark:refresh-chat-registry"(payload: { projectPath: string }): void;
  "automation:run-artifact-chat"(payload: RunArtifactChatRequest): void;
  "automation:send-followup-prompt"(payload: FollowupPromptRequest): void;
  "automation:add-context-files"(payload: AddContextFilesRequest): void;
  "swe-bench:pull-progress"(payload: { instanceId: string; output: string }): void;
  "swe-bench:session-progress"(payload: { instanceId: string } & PreparationProgress): void;
  "swe-bench:session-started"(payload: SweBenchSessionStart): void;
  "swe-bench:evaluation-started"(payload: { instanceId: string }): void;
  "swe-bench:evaluation-completed"(payload: { instanceId: string; result: SweBenchEvaluationResult }): void;
  "swe-bench:evaluation-error"(payload: { instanceId: string; error: string }): void;
  "bgcmd:data"(output: { id: string; data: string }): void;
  "bgcmd:exit"(end: { id: string; exitCode: number | null }): void;
}
