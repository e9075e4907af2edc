import type {
  AssistantMessageData,
  BlockedReport,
  DagPhase,
  DagTask,
  DagTestResult,
  ImplementationAttempt,
  ResponseContentItem,
} from "../../../contract";
import { holdsCommands } from "../../engine";

/** Fields that an entry shares with its task in the store, with their first values. */
const AT_START = {
  testsReady: false,
  findings: [],
  refinementRounds: 0,
  rateLimitAutoRetryCount: 0,
  discoveryCost: 0,
  earlierAttemptsCost: 0,
} satisfies Partial<DagTask>;
/** More shared fields, which are undefined until the task is worked on. */
const LATER = [
  "testDir",
  "testScript",
  "relevantFiles",
  "firstChildId",
  "discoveryTabId",
  "currentImplementationTabId",
  "revisionTabId",
  "failedTests",
  "revisionVerdict",
  "pauseInfo",
] as const satisfies (keyof DagTask)[];

type Shared = Required<Pick<DagTask, "description" | keyof typeof AT_START>> &
  Pick<DagTask, (typeof LATER)[number]>;

/**
 * The orchestrator's record of a task that has started. Replace its arrays and objects instead of changing them: the
 * store holds the same ones and notices changes by comparing references.
 */
export interface DagTaskEntry extends Shared {
  readonly taskId: string;
  phase: DagPhase;
  /** the phase in which a queued task continues; if undefined, it starts with discovery */
  resumePhase?: DagPhase;
  implementationAttempts: ImplementationAttempt[];
  lastTestResult?: DagTestResult;
  failureReason?: string;
  /** how often tests passed before anything was implemented */
  redVerificationAttempts: number;
  selfReviewResult?: "fixed" | "confirmed_correct";
  blockedReport?: BlockedReport;
}

function sharedFieldsOf(from: DagTask | DagTaskEntry): Shared {
  const { description } = from;
  const begun = Object.entries(AT_START).map(([name, start]) => [name, from[name as keyof Shared] ?? start]);
  const later = LATER.map((name) => [name, from[name]]);
  return { description, ...Object.fromEntries([...begun, ...later]) };
}

export const createTaskEntry = (task: DagTask, phase: DagPhase): DagTaskEntry => ({
  ...sharedFieldsOf(task),
  taskId: task.id,
  phase,
  implementationAttempts: task.implAttemptDetails ?? [],
  lastTestResult: task.orchestratorTestResult,
  failureReason: task.failReason,
  redVerificationAttempts: 0,
});

/** The fields of an entry that the store shows and saves. `createTaskEntry` reads them back. */
export const statusOf = (entry: DagTaskEntry): Partial<DagTask> => ({
  ...sharedFieldsOf(entry),
  phase: entry.phase,
  implAttemptDetails: entry.implementationAttempts,
  orchestratorTestResult: entry.lastTestResult,
  failReason: entry.failureReason,
});

/** The chat whose turn the task waits for. The end of a turn in its other chats is ignored. */
export function awaitedChat(entry: DagTaskEntry): string | undefined {
  switch (entry.phase) {
    case "discovery_in_progress":
    case "discovery_self_review":
      return entry.discoveryTabId;
    case "implementing":
      return entry.currentImplementationTabId;
    // The user may continue the interrupted turn in the agent's chat.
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

/** Commands in the text of a reply count as actions too. */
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

/** Makes the next attempt start with the first model again. The cost of the dropped attempts stays counted. */
export function dropAttempts(entry: DagTaskEntry): void {
  for (const { cost } of entry.implementationAttempts) entry.earlierAttemptsCost += cost;
  entry.implementationAttempts = [];
  entry.currentImplementationTabId = undefined;
}

/** The task starts again with new tests, as soon as a slot is free and the tasks are done on which it depends. */
export function beginAnew(entry: DagTaskEntry): void {
  dropAttempts(entry);
  entry.phase = "pending";
  entry.failureReason = undefined;
  entry.discoveryTabId = undefined;
  entry.testsReady = false;
  entry.testScript = undefined;
}
