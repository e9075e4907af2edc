import type {
  AssistantMessageData,
  BlockedReport,
  DagFinding,
  DagPhase,
  DagTask,
  DagTestResult,
  ImplementationAttempt,
  PauseInfo,
  ResponseContentItem,
  RevisionVerdict,
  TestFiles,
} from "../../../contract";
import { holdsCommands } from "../../engine";

/**
 * The orchestrator's record of a task that has begun. Its lists and records are replaced, never changed:
 * the store holds the same objects, and tells a change by that.
 */
export interface DagTaskEntry {
  readonly taskId: string;
  phase: DagPhase;
  /** where a queued task goes on; without it, it starts with discovery */
  resumePhase?: DagPhase;
  description: string;
  testsReady: boolean;
  testDir?: string;
  testScript?: string;
  relevantFiles?: string[];
  /** The self-review goes into it too. */
  discoveryTabId?: string;
  currentImplementationTabId?: string;
  revisionTabId?: string;
  implementationAttempts: ImplementationAttempt[];
  lastTestResult?: DagTestResult;
  /** the tests' files as they were when every test failed; only such tests can pass the task */
  failedTests?: TestFiles;
  findings: readonly DagFinding[];
  /** checks that found passing tests before anything was built */
  redVerificationAttempts: number;
  refinementRounds: number;
  selfReviewResult?: "fixed" | "confirmed_correct";
  blockedReport?: BlockedReport;
  revisionVerdict?: RevisionVerdict;
  failureReason?: string;
  pauseInfo?: PauseInfo;
  rateLimitAutoRetryCount: number;
  discoveryCost: number;
  earlierAttemptsCost: number;
}

export const createTaskEntry = (task: DagTask, phase: DagPhase): DagTaskEntry => ({
  taskId: task.id,
  phase,
  description: task.description,
  testsReady: task.testsReady ?? false,
  testDir: task.testDir,
  testScript: task.testScript,
  relevantFiles: task.relevantFiles,
  discoveryTabId: task.discoveryTabId,
  currentImplementationTabId: task.currentImplementationTabId,
  implementationAttempts: task.implAttemptDetails ?? [],
  revisionTabId: task.revisionTabId,
  lastTestResult: task.orchestratorTestResult,
  failedTests: task.failedTests,
  findings: task.findings ?? [],
  redVerificationAttempts: 0,
  refinementRounds: task.refinementRounds ?? 0,
  revisionVerdict: task.revisionVerdict,
  failureReason: task.failReason,
  pauseInfo: task.pauseInfo,
  rateLimitAutoRetryCount: task.rateLimitAutoRetryCount ?? 0,
  discoveryCost: task.discoveryCost ?? 0,
  earlierAttemptsCost: task.earlierAttemptsCost ?? 0,
});

/** What the store shows and saves of an entry; `createTaskEntry` reads it back. */
export const statusOf = (entry: DagTaskEntry): Partial<DagTask> => ({
  phase: entry.phase,
  description: entry.description,
  testsReady: entry.testsReady,
  testDir: entry.testDir,
  testScript: entry.testScript,
  relevantFiles: entry.relevantFiles,
  discoveryTabId: entry.discoveryTabId,
  currentImplementationTabId: entry.currentImplementationTabId,
  revisionTabId: entry.revisionTabId,
  implAttemptDetails: entry.implementationAttempts,
  orchestratorTestResult: entry.lastTestResult,
  failedTests: entry.failedTests,
  findings: entry.findings,
  refinementRounds: entry.refinementRounds,
  revisionVerdict: entry.revisionVerdict,
  failReason: entry.failureReason,
  pauseInfo: entry.pauseInfo,
  rateLimitAutoRetryCount: entry.rateLimitAutoRetryCount,
  discoveryCost: entry.discoveryCost,
  earlierAttemptsCost: entry.earlierAttemptsCost,
});

/** The chat whose turn the task waits for. Its earlier chats don't count any more. */
export function awaitedChat(entry: DagTaskEntry): string | undefined {
  switch (entry.phase) {
    case "discovery_in_progress":
    case "discovery_self_review":
      return entry.discoveryTabId;
    case "implementing":
      return entry.currentImplementationTabId;
    // The user may go on with an agent whose turn was cut short.
    case "paused":
      return entry.pauseInfo?.kind === "stopped" || entry.pauseInfo?.kind === "provider_error"
        ? entry.pauseInfo.details?.childSessionId
        : undefined;
    case "revision_in_progress":
      return entry.revisionTabId;
    default:
      return undefined;
  }
}

/** Commands that a reply hands over count, too. */
function isAction(item: ResponseContentItem): boolean {
  if (item.type === "tool_event") return !item.content.synthetic;
  if (item.type === "raw_text") return holdsCommands(String(item.content));
  return ["tool_group", "file_edit", "terminal_command"].includes(item.type);
}

export const hasActed = ({ responseContent }: AssistantMessageData): boolean =>
  responseContent.some(isAction);

export function changeLastAttempt(entry: DagTaskEntry, change: Partial<ImplementationAttempt>): void {
  const last = entry.implementationAttempts.at(-1);
  if (last) entry.implementationAttempts = entry.implementationAttempts.with(-1, { ...last, ...change });
}

export function failRunningAttempt(entry: DagTaskEntry): void {
  if (entry.implementationAttempts.at(-1)?.status === "running")
    changeLastAttempt(entry, { status: "failed", completedAt: Date.now() });
}

/** The ladder begins anew. What it has cost stays counted. */
export function dropAttempts(entry: DagTaskEntry): void {
  for (const { cost } of entry.implementationAttempts) entry.earlierAttemptsCost += cost;
  entry.implementationAttempts = [];
  entry.currentImplementationTabId = undefined;
}

/** The next discovery writes the tests anew. */
export function dropTests(entry: DagTaskEntry): void {
  dropAttempts(entry);
  entry.discoveryTabId = undefined;
  entry.testsReady = false;
  entry.testScript = undefined;
}
