/**
 * Task graphs: plans of tasks that depend on each other. Each task is carried out by agents with chats of their own
 * (child chats). `sessionId` is the chat that made the plan.
 */

/** A task's place in the plan, which the host keeps in memory. */
export type DagStatus = "pending" | "blocked" | "ready" | "in_progress" | "completed" | "skipped" | "failed";

/** A task's stage of work, which the window controls. */
export type DagPhase =
  | "pending"
  | "queued"
  | "discovery_in_progress"
  | "awaiting_generation_complete"
  | "red_verification"
  | "implementation_ready"
  | "implementing"
  | "green_evaluation"
  | "discovery_self_review"
  | "revision_in_progress"
  | "paused"
  | "human_review"
  | "completed"
  | "failed"
  | "skipped"
  | "superseded";

/** The headings of what agents add to a task's description. */
export const TASK_ADDITIONS = {
  tester: "Added by the agent that wrote the tests",
  reviewer: "Revision Hints",
};

/** Whether the tasks that depend on this one may start. */
export const isTerminalSuccessStatus = (status: DagStatus | undefined): boolean =>
  status === "completed" || status === "skipped";

export const isTerminalDagStatus = (status: DagStatus): boolean =>
  isTerminalSuccessStatus(status) || status === "failed";

/** The status of a task that hasn't begun. Dependencies that aren't in the plan are ignored. */
export const statusByDependencies = (
  dependencies: readonly string[],
  tasks: ReadonlyMap<string, DagTask>,
): DagStatus =>
  dependencies.every((id) => !tasks.has(id) || isTerminalSuccessStatus(tasks.get(id)?.status))
    ? "ready"
    : "blocked";

export interface TaskDraft {
  title: string;
  description: string;
}

export interface NewDagTask extends TaskDraft {
  id: string;
  dependencies: string[];
  /** how many splits led to this task */
  splitGeneration?: number;
}

/** Where the tests of plans lie in a project, in a folder for each plan. */
export const TEST_RUNS = "tests/dag-runs/";

/**
 * Returns the ending for the names of a task's Python files. Python confuses test files of the same name, even in
 * different folders, so without this ending they could stop the project's own tests from running. `run` is the plan's
 * folder.
 */
export const testMark = (run: string, taskId: string): string =>
  `${run.slice(-6)}_${taskId}`.replace(/\W/g, "_");

/** A task as the host keeps it in memory. The window saves it. */
export interface PlannedTask extends NewDagTask {
  status: DagStatus;
  createdAt?: string;
  completedAt?: string;
  completedBy?: string;
  skipReason?: string;
  failReason?: string;
  testDir?: string;
  testScript?: string;
  descriptionReady?: boolean;
  testsReady?: boolean;
  relevantFiles?: string[];
  /**
   * The first of the task's agents. The review of its chat shows the changes of all of them. Undefined once the task is
   * done.
   */
  firstChildId?: string;
}

export const toPlannedTask = (task: NewDagTask, tasks: ReadonlyMap<string, DagTask>): PlannedTask => ({
  splitGeneration: 0,
  ...task,
  status: statusByDependencies(task.dependencies, tasks),
  createdAt: new Date().toISOString(),
  descriptionReady: false,
  testsReady: false,
});

/** A task with what the window's orchestrator adds. */
export interface DagTask extends PlannedTask {
  phase?: DagPhase;
  discoveryTabId?: string;
  currentImplementationTabId?: string;
  revisionTabId?: string;
  /** the test files with which all tests failed before the work; only the same files can complete the task */
  failedTests?: TestFiles;
  findings?: readonly DagFinding[];
  /** The attempts since the task last began anew. Each uses the next, stronger model of the user's list. */
  implAttemptDetails?: ImplementationAttempt[];
  orchestratorTestResult?: DagTestResult;
  /** the cost of discovery, self-review and revision */
  discoveryCost?: number;
  /** the cost of earlier attempts, which aren't in `implAttemptDetails` any more */
  earlierAttemptsCost?: number;
  refinementRounds?: number;
  revisionVerdict?: RevisionVerdict;
  pauseInfo?: PauseInfo;
  rateLimitAutoRetryCount?: number;
  /** the chat in which the task's agent waits for a permission, since the user has lowered that chat's mode */
  asksInChat?: string;
}

export interface TestOutcome {
  name: string;
  status: "PASS" | "FAIL";
  error?: string;
}

/** For each file of a test folder, a text that changes when the file does, unless the test runs write that file. */
export type TestFiles = Readonly<Record<string, string>>;

export interface GivenTests {
  testDir: string;
  /** the test files as they must still be */
  files?: TestFiles;
}

export interface DagTestResult {
  passed: number;
  total: number;
  allPassed: boolean;
  exitCode: number;
  /** the run itself failed; failing tests are no error */
  error?: string;
  rawOutput: string;
  perTestResults?: TestOutcome[];
  /** test files that weren't as given, or that the run itself has changed */
  changedTests?: string[];
  testFiles?: TestFiles;
}

export interface ImplementationAttempt {
  tabId: string;
  /** from 1; also the place of its model in the user's list of models to try */
  attempt: number;
  /** the id of the model that ran */
  modelTier: string;
  /** Names only: an attempt is saved in the project's folder, where no API key may go. */
  modelPreset: { model: string; name: string; displayName?: string };
  status: "running" | "completed" | "failed";
  testResult: DagTestResult | null;
  startedAt: number;
  completedAt: number | null;
  cost: number;
  noToolCallReprompts: number;
}

export interface PauseInfo {
  kind: "rate_limit" | "critical_finding" | "provider_error" | "stopped";
  message: string;
  details?: { rateLimitSnapshot?: { retryIn: number }; childSessionId?: string; suggestion?: string };
  /** the phase in which the task continues */
  previousPhase: DagPhase;
  /** epoch milliseconds */
  autoRetryAt?: number;
}

export interface DagFinding {
  severity: "critical" | "warning" | "info";
  type: string;
  detail: string;
  suggestion?: string;
  /** The user read the finding and let the work continue. */
  isAccepted?: boolean;
}

export interface BlockedReport {
  reason: string;
  evidence: { testFile: string; testIds?: string[]; excerpt: string };
  triedApproaches: string[];
  suggestedResolution: string;
  reportedAt: number;
  /** the child's chat */
  reportedBy: string;
}

export type RevisionVerdict = { taskId: string; reason: string } & (
  | { type: "fix_tests" }
  | { type: "update_task"; newDescription: string }
  | { type: "retry"; hints?: string }
  | { type: "split_task"; newTasks: TaskDraft[] }
  | { type: "add_prerequisite"; dependentTaskId: string; newTask: TaskDraft & { deps: string[] } }
  | { type: "plan_issue"; issue: string; suggestedChanges: string }
  | { type: "escalate_to_human"; diagnosis: string; whatHumanShouldLookAt: string }
);

export type DagHumanAction =
  | { type: "retry" }
  | { type: "skip" }
  | { type: "edit"; newDescription: string }
  | { type: "split"; subtasks: TaskDraft[] }
  | { type: "add_prerequisite"; newTask: TaskDraft };

export interface DagPausedAction {
  type: "retry" | "skip";
}

/** Why a task can't go on, and what the user can decide, as a text for the chat that made the plan. */
export interface EscalationBriefSnapshot {
  taskId: string;
  xml: string;
}

export interface SavedDagState {
  version: 1;
  tasks: DagTask[];
  /** maps each child chat that a task names to the plan's chat */
  childToParent: Record<string, string>;
  mainTaskSummary: string;
  worktreePath?: string;
  cancelled: boolean;
}

export interface TestPaths {
  testDir: string;
  testScript: string;
}

interface GraphTask {
  sessionId: string;
  taskId: string;
}

export interface DagChild {
  childSessionId: string;
  parentSessionId: string;
  taskId: string;
  /** as in `PlannedTask` */
  firstChildId?: string;
  /** the only tools that the child is offered */
  allowedTools: readonly string[];
  /** the tests that the child may not change */
  protectedPaths?: TestPaths;
}

export interface TaskGraphRequests {
  "dag:register-child"(child: DagChild): void;
  "dag:unregister-child"(child: { childSessionId: string }): void;
  /** Only one window at a time runs a plan. Returns whether it's this window. */
  "dag:claim-plan"(plan: { sessionId: string }): boolean;
  /** Takes back what a cancelled plan has left unfinished, since it can't go on. */
  "dag:release-plan"(plan: { sessionId: string; isCancelled?: boolean }): void;
  /** Returns whether another window runs the plan. */
  "dag:restore-state"(chatId: string, state: SavedDagState): boolean;
  /**
   * Also for a task that the user skipped. `doneIn` is the chat of the agent that has made the tests pass. What the
   * task's agents have changed is then committed, if the user has switched this on. Without `doneIn`, it's taken back.
   */
  "dag:complete-task"(task: GraphTask & { completedBy: string; doneIn?: string; projectPath: string }): void;
  /** Only for a task that is being replaced by smaller ones. Takes back what its agents have changed. */
  "dag:fail-task"(task: GraphTask & { reason: string }): void;
  "dag:add-tasks"(change: { sessionId: string; tasks: NewDagTask[] }): void;
  "dag:rewire-dependencies"(change: GraphTask & { newDeps: string[] }): void;
  "dag:sync-escalation-briefs"(change: { sessionId: string; briefs: EscalationBriefSnapshot[] }): void;
  /** The host sends this and the next two back as events, and the orchestrator acts only on the event. */
  "dag:human-action"(action: GraphTask & { action: DagHumanAction }): void;
  "dag:paused-action"(action: GraphTask & { action: DagPausedAction }): void;
  "dag:retry-failed"(task: GraphTask): void;
  "tdd:run-tests"(testScript: string, project: string, tests?: GivenTests): DagTestResult;
  "tdd:changed-tests"(tests: Required<GivenTests>): string[];
  /** moves a plan's test folder to the trash, and removes the folders above it that are then empty */
  "tdd:delete-tests"(folder: string): void;
}

/**
 * Unless noted otherwise, an event goes only to the window that runs the plan. If there is none, it goes to the page
 * that caused the event.
 */
export interface TaskGraphEvents {
  /** Sent to all other windows if the plan's record was replaced, or if the plan started or ended elsewhere. */
  "dag:plan-changed"(plan: { sessionId: string }): void;
  /** The user has decided about this task in the plan's chat, while the plan was stopped. */
  "dag:resume-plan"(task: GraphTask): void;
  "dag:tasks-ready"(change: {
    sessionId: string;
    tasks: PlannedTask[];
    replace?: boolean;
    mainTaskSummary?: string;
    /** the plan's own working copy of the project */
    worktreePath?: string;
  }): void;
  "dag:task-completed"(change: GraphTask & { newlyReadyTasks: PlannedTask[] }): void;
  /** only the fields that changed */
  "dag:task-updated"(change: GraphTask & { task: Partial<DagTask> }): void;
  "dag:all-complete"(graph: { sessionId: string }): void;
  "dag:tests-ready"(tests: GraphTask & TestPaths): void;
  "dag:finding-reported"(finding: GraphTask & DagFinding): void;
  "dag:task-blocked"(task: GraphTask & { report: BlockedReport }): void;
  "dag:revision-verdict"(change: { sessionId: string; verdict: RevisionVerdict }): void;
  /** This and the next two go back to the page that sent the request of the same name. */
  "dag:human-action"(action: GraphTask & { action: DagHumanAction }): void;
  "dag:paused-action"(action: GraphTask & { action: DagPausedAction }): void;
  "dag:retry-failed"(task: GraphTask): void;
}
