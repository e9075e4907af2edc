import type { ReasoningEffort } from "./models";

/** SWE-bench: real issues of public repositories, the sessions that work on them, and their verdicts. */

export interface SweBenchInstance {
  instance_id: string;
  repo: string;
  language?: string;
  issue_specificities?: string[];
  issue_categories?: string[];
  problem_statement: string;
  base_commit: string;
  fail_to_pass: string[];
  pass_to_pass: string[];
  /** a Docker image is published for this instance; it may not have been pulled yet */
  imageAvailable: boolean;
}

export interface DockerStatus {
  available: boolean;
  running: boolean;
  version?: string;
  error?: string;
}

export interface SweBenchSessionOptions {
  modelName: string;
  maxAgentTurns: number;
  reasoningEffort?: ReasoningEffort;
  autoCloseOnComplete: boolean;
  /** no further window opens while this many sessions are running */
  parallelSessions?: number;
}

export interface SweBenchSessionInfo {
  sessionId: string;
  instanceId: string;
  /** in "waiting", the session goes on when the user presses "Continue" */
  status: "prepared" | "running" | "waiting" | "evaluating" | "completed" | "error";
  windowId?: string;
}

export interface PreparationProgress {
  step: string;
  /** 0 to 100 */
  progress: number;
}

export interface SweBenchSessionStart {
  sessionId: string;
  instanceId: string;
  problemStatement: string;
  modelName: string;
  reasoningEffort?: ReasoningEffort;
  workDir: string;
}

export interface SweBenchTestGroup {
  total: number;
  passed: number;
  tests: { name: string; passed: boolean }[];
}

export interface SweBenchEvaluationResult {
  instance_id: string;
  passed: boolean;
  fail_to_pass: SweBenchTestGroup;
  pass_to_pass: SweBenchTestGroup;
  execution_time_ms: number;
  patch: string;
  test_output: string;
  error?: string;
  workDir?: string;
  patchFilePath?: string;
  evaluationFilePath?: string;
  testOutputFilePath?: string;
}

export interface SweBenchWorkspaceConfig {
  baseDir: string;
}

export interface SweBenchWorkspaceStats {
  workspaceCount: number;
  totalSizeBytes: number;
}
