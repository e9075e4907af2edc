/** Benchmark runs, the automation of their chats, and commands run in the background for them. */

type Details = Record<string, unknown>;

export interface BenchmarkRequests {
  "benchmark:createRun"(run: Details): unknown;
  "benchmark:updateRunStatus"(runId: string, status: string, details?: Details): unknown;
  "benchmark:appendCase"(runId: string, record: Details): unknown;
  "benchmark:updateCase"(caseId: string, changes: Details): unknown;
  "benchmark:writeArtifact"(runId: string, name: string, content: unknown): unknown;
  "benchmark:getRuns"(filter?: unknown): unknown;
  "benchmark:getRun"(runId: string): unknown;
  "benchmark:pauseRun"(runId: string): unknown;
  "benchmark:resumeRun"(runId: string): unknown;
  "benchmark:stopRun"(runId: string): unknown;
  "benchmark:deleteRun"(runId: string): unknown;
  "benchmark:listArtifacts"(runId: string): unknown;
  "benchmark:runArtifact"(first: unknown, second: unknown, third: unknown): unknown;

  "swe-bench:get-instances"(filter?: unknown): unknown;
  "swe-bench:get-instance"(instance: unknown): unknown;
  "swe-bench:get-repositories"(): unknown;
  "swe-bench:get-languages"(): unknown;
  "swe-bench:get-issue-specificities"(): unknown;
  "swe-bench:get-issue-categories"(): unknown;
  "swe-bench:refresh-instances"(): unknown;
  "swe-bench:check-docker"(): unknown;
  "swe-bench:check-image"(image: unknown): unknown;
  "swe-bench:pull-image"(image: unknown): unknown;
  "swe-bench:start-session"(first: unknown, second: unknown): unknown;
  "swe-bench:prepare-session"(first: unknown, second: unknown): unknown;
  "swe-bench:open-session-window"(sessionId: string): unknown;
  "swe-bench:end-session"(sessionId: string, options?: unknown): unknown;
  "swe-bench:get-sessions"(): unknown;
  "swe-bench:get-session"(sessionId: string): unknown;
  "swe-bench:get-patch"(query: unknown): unknown;
  "swe-bench:generate-patch-info"(query: unknown): unknown;
  "swe-bench:get-archived-patches"(): unknown;
  "swe-bench:get-workspace-config"(): unknown;
  "swe-bench:get-workspace-stats"(): unknown;
  "swe-bench:select-workspace-directory"(): unknown;
  "swe-bench:open-workspace-in-finder"(): unknown;
  "swe-bench:change-workspace-directory"(folder: unknown, options?: unknown): unknown;
  "swe-bench:update-retention-policy"(policy: unknown): unknown;

  "bgcmd:runOnce"(command: string, options?: { cwd?: string; timeoutMs?: number }): unknown;
  "bgcmd:runStreaming"(command: string, options?: { cwd?: string }): string;
  "bgcmd:kill"(commandId: string, signal?: unknown): unknown;
  "builder:getStatus"(): unknown;
  "builder:getBenchmarkDir"(): unknown;
  "builder:isDockerAvailable"(): boolean;
  "builder:isDockerRunning"(): boolean;
  "builder:getEmbeddedAssets"(): unknown;
}

export interface BenchmarkMessages {
  "automation:artifact-finished"(artifact: { runUid: string; caseId: string }): void;
  "automation:context-files-ready"(chat: { chatId: string; success: true }): void;
  "automation:followup-finished"(result: unknown): void;
  "swe-bench:workflow-completed"(result: {
    chatId: string;
    instanceId: string;
    workDir: string;
    codingDurationMs: number;
  }): void;
  "swe-bench:workflow-failed"(result: { chatId: string; instanceId: string; error: string }): void;
}

export interface BenchmarkEvents {
  "benchmark:run-status"(payload: unknown): void;
  "benchmark:case-status"(payload: unknown): void;
  "benchmark:run-deleted"(payload: unknown): void;
  "benchmark:close-tab"(payload: unknown): void;
  "benchmark:refresh-chat-registry"(payload: unknown): void;
  "automation:run-artifact-chat"(payload: unknown): void;
  "automation:send-followup-prompt"(payload: unknown): void;
  "automation:add-context-files"(payload: unknown): void;
  "swe-bench:pull-progress"(payload: unknown): void;
  "swe-bench:session-progress"(payload: unknown): void;
  "swe-bench:session-started"(payload: unknown): void;
  "swe-bench:evaluation-started"(payload: { instanceId: string }): void;
  "swe-bench:evaluation-completed"(payload: { instanceId: string; result: unknown }): void;
  "swe-bench:evaluation-error"(payload: { instanceId: string; [field: string]: unknown }): void;
  "bgcmd:data"(output: { id: string; data: string }): void;
  "bgcmd:exit"(end: { id: string; [field: string]: unknown }): void;
}
