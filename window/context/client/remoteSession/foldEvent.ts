/*
 * Computes a chat's remote state from the host's events, one at a time and without side effects.
 * Text and tools are kept twice: in total (`text`, `tools`) and in order of appearance
 * (`segments`), so the helpers that add or end them update both. States are never changed in
 * place. Returning the same object means that nothing happened, and the store then skips its
 * update.
 */
import type { SessionEvent } from "../../../../contract";
import type { RemoteSessionState, RemoteTool } from "./types";

/**
 * Its arrays are shared by the states built from it, so they must be replaced, never pushed to.
 */
export const DEFAULT_REMOTE_SESSION: Readonly<RemoteSessionState> = {
  isActive: false,
  source: null,
  turnId: null,
  text: "",
  reasoning: "",
  tools: [],
  segments: [],
  permission: null,
  settlement: null,
  queued: [],
  lastStatus: null,
  lastError: null,
  isOwnTurn: false,
  branchMovedAt: null,
};

/**
 * Kinds left out of this set, such as "turn-end" and "queue", are applied during an own turn too.
 */
const SHOWN_FROM_OWN_REQUEST: ReadonlySet<SessionEvent["kind"]> = new Set([
  "delta",
  "tool-call",
  "tool-result",
  "permission-request",
]);

/** Returns the state after the event, or the same object if the event changes nothing. */
export function foldEvent(state: RemoteSessionState, event: SessionEvent): RemoteSessionState {
  // The window already shows these from its own request, so applying them would record the reply a
  // second time.
  if (state.isOwnTurn && SHOWN_FROM_OWN_REQUEST.has(event.kind)) return state;
  switch (event.kind) {
    // Everything from the previous turn is reset, including its settlement and error. Only the
    // queue survives, since it belongs to the chat and not to a turn.
    case "turn-start": {
      const { source, turnId, assistantMessageId } = event.data;
      const isOwnTurn = source === "desktop";
      return {
        ...DEFAULT_REMOTE_SESSION,
        queued: state.queued,
        source,
        turnId,
        ...(assistantMessageId !== undefined && { assistantMessageId }),
        isOwnTurn,
        isActive: !isOwnTurn,
      };
    }
    // Clearing `isOwnTurn` lets later events through again. An error reported earlier in the turn
    // stays if this event brings none, and `finalText` replaces the collected text but leaves the
    // segments as they are.
    case "turn-end": {
      const { status, error, finalText } = event.data;
      return {
        ...state,
        isActive: false,
        isOwnTurn: false,
        permission: null,
        lastStatus: status,
        lastError: error ?? state.lastError,
        text: finalText ?? state.text,
      };
    }
    case "error":
      return { ...state, lastError: event.data };
    case "delta":
      return event.data.type === "reasoning"
        ? { ...state, reasoning: state.reasoning + event.data.text }
        : addText(state, event.data.text);
    case "tool-call": {
      const { id, name, input } = event.data;
      // A call that is reported again must not appear twice.
      if (state.tools.some((tool) => tool.id === id)) return state;
      return addTool(state, { id, name, status: "running", ...(input !== undefined && { input }) });
    }
    case "tool-result":
      return endTool(state, event.data);
    case "permission-request":
      return { ...state, permission: event.data };
    case "permission-resolved": {
      const { requestId, resolvedBy, allowed, resolvedByDevice } = event.data;
      return {
        ...state,
        settlement: { requestId, resolvedBy, allowed, ...(resolvedByDevice && { resolvedByDevice }) },
        permission: withoutPermission(state, requestId),
      };
    }
    case "question-resolved": {
      const { questionId, resolvedBy, resolvedByDevice, answers } = event.data;
      const { settlement: earlier } = state;
      // A "question-resolved" event doesn't say whether the request was allowed, so that is
      // carried over from a "permission-resolved" event with the same id. Another request's answer
      // must not leak in.
      const allowed = earlier?.requestId === questionId ? earlier.allowed : undefined;
      return {
        ...state,
        settlement: {
          requestId: questionId,
          resolvedBy,
          ...(resolvedByDevice && { resolvedByDevice }),
          ...(allowed !== undefined && { allowed }),
          ...(answers && { answers }),
        },
        permission: withoutPermission(state, questionId),
      };
    }
    case "queue": {
      const { messages } = event.data;
      // Only a queue that was empty and stays empty counts as no change.
      return state.queued.length || messages.length ? { ...state, queued: messages } : state;
    }
    default:
      return state;
  }
}

/**
 * A settled request closes only itself; a different one that is still open stays.
 */
const withoutPermission = ({ permission }: RemoteSessionState, requestId: string) =>
  permission?.requestId === requestId ? null : permission;

function addText(state: RemoteSessionState, text: string): RemoteSessionState {
  // Text is joined to the last segment only if that is text too. "Hel" and "lo" become one
  // segment, but text after a tool starts a new one, which keeps the order of the reply.
  const last = state.segments.at(-1);
  const segments =
    last?.kind === "text"
      ? state.segments.with(-1, { kind: "text", text: last.text + text })
      : [...state.segments, { kind: "text" as const, text }];
  return { ...state, text: state.text + text, segments };
}

const addTool = (state: RemoteSessionState, tool: RemoteTool): RemoteSessionState => ({
  ...state,
  tools: [...state.tools, tool],
  segments: [...state.segments, { kind: "tool", tool }],
});

function endTool(
  state: RemoteSessionState,
  { toolCallId, name, isError }: { toolCallId: string; name?: string; isError: boolean },
): RemoteSessionState {
  const status = isError ? "error" : "done";
  const known = state.tools.find(({ id }) => id === toolCallId);
  // The result may come without its call, for example if the window began to listen later. The
  // tool is then added as already ended.
  if (!known) return addTool(state, { id: toolCallId, name: name ?? "tool", status });
  // The same new object goes into both lists, so they can't disagree on the status.
  const ended: RemoteTool = { ...known, status };
  return {
    ...state,
    tools: state.tools.map((tool) => (tool === known ? ended : tool)),
    segments: state.segments.map((segment) =>
      segment.kind === "tool" && segment.tool.id === toolCallId ? { kind: "tool", tool: ended } : segment,
    ),
  };
}
