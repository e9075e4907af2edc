/*
 * Combines what is stored with a call and what its running task reports into one view for drawing.
 * The host's data is untyped, so small readers first pick the first value of the right type from
 * several places. readSubagentCall then settles the status, and from it come the elapsed time and
 * the label. Nothing is kept between calls, and the current time is passed in, so the same input
 * gives the same view apart from the translated texts.
 */
import { type BackgroundTask, isRecord, type ToolPayload } from "../../../contract";
import { translateFailure } from "../../context";
import { transientRetryText } from "../status/waits";

export type SubagentStatus = "queued" | "running" | "completed" | "failed" | "cancelled";

/**
 * Maps the host's words to the five statuses shown. An agent in the background is still running,
 * and one that used up its budget counts as failed.
 */
const STATUSES: Readonly<Record<string, SubagentStatus>> = {
  queued: "queued",
  running: "running",
  backgrounded: "running",
  completed: "completed",
  failed: "failed",
  budget_exhausted: "failed",
  cancelled: "cancelled",
};

/**
 * The check for an own key keeps words such as "toString" from finding something inherited.
 * Unknown words give undefined, so callers can fall back to another source.
 */
export const normalizeSubagentStatus = (status: unknown): SubagentStatus | undefined =>
  typeof status === "string" && Object.hasOwn(STATUSES, status) ? STATUSES[status] : undefined;

export const hasEnded = (status: SubagentStatus | undefined): boolean =>
  status === "completed" || status === "failed" || status === "cancelled";

interface SubagentMetadata {
  model?: string;
  fallbackReason?: string;
  turns?: number;
  tokenCount?: number;
  toolUseCount?: number;
  durationMs?: number;
  cost?: number;
}

/** What is needed to open an agent's chat as a tab. */
interface SubagentTabRef {
  taskId: string;
  sessionId: string;
  name: string;
  parentSessionId?: string;
}

/** A call that started an agent, combined from the stored reply and the running task. */
export interface SubagentCallView {
  taskId?: string;
  /** the agent's own chat */
  sessionId?: string;
  parentSessionId?: string;
  name: string;
  status: SubagentStatus;
  background: boolean;
  currentActivity?: string;
  turnCount?: number;
  toolUseCount?: number;
  tokenCount?: number;
  cost?: number;
  modelLabel?: string;
  toolHistory?: BackgroundTask["toolHistory"];
  elapsedMs?: number;
  result?: string;
  error?: string;
  metadata?: SubagentMetadata;
  activityLabel: string;
  promoteArgs?: SubagentTabRef;
}

type Fields = Record<string, unknown>;
/**
 * Turns anything that isn't a record into an empty one, so fields can be read without further
 * checks.
 */
const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {});
/**
 * Takes the first string that isn't empty, so an empty name or error gives way to the next source.
 */
const text = (...values: unknown[]): string | undefined =>
  values.find((value): value is string => typeof value === "string" && value !== "");
/**
 * Picks a text like the reader above, then passes it through the translation of failures, so a
 * known failure code reads as a sentence.
 */
const outcome = (...values: unknown[]): string | undefined => {
  const told = text(...values);
  return told && translateFailure(told);
};
/**
 * Unlike with texts, a 0 counts as found and stops the search.
 */
const number = (...values: unknown[]): number | undefined =>
  values.find((value): value is number => typeof value === "number");

/** The result that the host stored with the call. */
export function resultRecordOf(payload: ToolPayload): Fields {
  // The first source that isn't null or undefined is taken, even if it is no record: a plain
  // string as raw gives an empty record, and the outputs aren't tried.
  const result = fieldsOf(payload.result);
  return fieldsOf(result.raw ?? payload.raw ?? result.output ?? payload.output);
}

/** The stored status of a call. A call that failed before its agent started has no result, only an error. */
export const storedStatusOf = (payload: ToolPayload): SubagentStatus | undefined =>
  normalizeSubagentStatus(resultRecordOf(payload).status) ?? (payload.error ? "failed" : undefined);

function subagentActivityLabel({
  status,
  currentActivity,
  error,
}: Pick<SubagentCallView, "status" | "currentActivity" | "error">): string {
  // A completed call needs no label, and leaving here also narrows the status to the four keys
  // below.
  if (status === "completed") return "";
  const words = {
    queued: "Queued",
    running: currentActivity || "Running",
    failed: error || "failed",
    cancelled: "cancelled",
  };
  return `· ${words[status]}`;
}

/**
 * Without a chat there is nothing to open, so the result is undefined. If only the chat is known,
 * its id serves as the task id too.
 */
const toSubagentTabRef = (
  fields: Pick<SubagentCallView, "taskId" | "sessionId" | "name" | "parentSessionId">,
): SubagentTabRef | undefined =>
  fields.sessionId
    ? {
        taskId: fields.taskId || fields.sessionId,
        sessionId: fields.sessionId,
        name: fields.name,
        parentSessionId: fields.parentSessionId,
      }
    : undefined;

interface CallFacts {
  payload: ToolPayload;
  taskId?: string;
  task?: BackgroundTask;
  /** neither a task nor a result has appeared for the call */
  isLost: boolean;
  /**
   * The current time in milliseconds, used for the elapsed time of a running agent.
   */
  now: number;
}

export function readSubagentCall({ payload, taskId: given, task, isLost, now }: CallFacts): SubagentCallView {
  const record = resultRecordOf(payload);
  const meta = fieldsOf(record.metadata);
  const live: Partial<BackgroundTask> = task ?? {};
  const { args, input } = payload;
  // The arguments can stand under either key. Both are searched, with args first.
  const asked = [fieldsOf(args), fieldsOf(input)];
  const name = text(...asked.map((fields) => fields.name), record.name, payload.name) ?? "Agent";
  const stored = storedStatusOf(payload);
  // A record that says "backgrounded" was written while the agent still ran. If there is no task
  // now, nothing is left to finish it, so it is shown as cancelled instead of running forever.
  const isLeft = !task && (record.status === "backgrounded" || isLost);
  // A stored ending beats the task: stored "completed" with a task still "running" gives
  // "completed". A stored "backgrounded" counts as running, so there the task's own status
  // decides.
  const status: SubagentStatus = isLeft
    ? "cancelled"
    : hasEnded(stored)
      ? (stored as SubagentStatus)
      : // An agent that has begun has a task.
        (normalizeSubagentStatus(task?.status) ?? stored ?? "queued");
  // Stored totals come before the task's figures here, whereas turns and tool calls below take the
  // task's first.
  const tokenCount = number(meta.token_count, live.tokenCount);
  const cost = number(meta.cost, live.cost);
  const call = {
    taskId: given ?? text(record.task_id, live.id),
    sessionId: text(live.childSessionId, record.session_id),
    parentSessionId: text(live.sessionId),
    name,
    status,
    background: [live, ...asked].some(({ background }) => background === true),
    currentActivity: live.retry ? transientRetryText(live.retry) : text(live.currentActivity),
    turnCount: number(live.turnCount, meta.turns),
    toolUseCount: number(live.toolUseCount, meta.tool_use_count),
    tokenCount,
    cost,
    modelLabel: text(live.model, meta.model),
    toolHistory: (live.toolHistory ?? record.tool_history) as SubagentCallView["toolHistory"],
    elapsedMs: elapsed(meta, task, status, now),
    // Both can hold the text of a failure: a background agent's is in its result.
    result: outcome(record.result, live.result),
    error: outcome(record.error, payload.error),
  };
  // Figures from the task alone are enough for metadata, so tokens and cost can be shown even if
  // the record has none.
  const hasMetadata = isRecord(record.metadata) || tokenCount !== undefined || cost !== undefined;
  return {
    ...call,
    ...(hasMetadata && {
      metadata: {
        model: text(meta.model),
        fallbackReason: text(meta.fallback_reason),
        turns: number(meta.turns),
        toolUseCount: number(meta.tool_use_count),
        durationMs: number(meta.duration_ms),
        tokenCount,
        cost,
      },
    }),
    activityLabel: subagentActivityLabel(call),
    promoteArgs: toSubagentTabRef(call),
  };
}

/**
 * A stored duration wins. Otherwise a task created at 1000 and completed at 4000 gives 3000, and
 * one still running at 6000 gives 5000.
 */
function elapsed(
  meta: Fields,
  task: BackgroundTask | undefined,
  status: SubagentStatus,
  now: number,
): number | undefined {
  const known = number(meta.duration_ms);
  if (known !== undefined || !task?.createdAt) return known;
  const { createdAt, completedAt } = task;
  // A completion time before the creation time is not used, so the result can't be negative here.
  // Such a task is timed against the clock if it runs, and has no duration otherwise.
  if (completedAt !== undefined && completedAt >= createdAt) return completedAt - createdAt;
  return status === "running" ? now - createdAt : undefined;
}
