// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import type { AssistantMessageData, ChatMessage, PermissionRequest, SessionEvent } from "../../../contract";
import { chatStore } from "../../chat";
import { openTurn } from "../testing/openTurn";
import { openPhoneChat } from "./openPhoneChat";
import { usePhoneChatOfferStore } from "./phoneChatOffers";
import { RemoteTurnPanel } from "./RemoteTurnPanel";
import { permissionDetailLine, readQuestions } from "./remoteTexts";
import { subscribeRemoteSessionMirror } from "./subscribeRemoteSessionMirror";

/**
 * All tests share this one chat and its store, so what a test leaves behind is still there for the
 * next.
 */
let turn: Awaited<ReturnType<typeof openTurn>>;
beforeAll(async () => {
  turn = await openTurn();
  // The window's own turn has to end first, because `reload` skips a chat that is generating here
  // while no remote turn is active.
  chatStore.getState().endTurn(turn.chatId, turn.turnToken);
  subscribeRemoteSessionMirror();
});
// Delayed reads run only when a test advances the clock, so the mirrored messages can be checked
// before the stored history replaces them.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * The number keeps rising across tests, so no two events share one.
 */
let seq = Date.now();
const tell = (...events: SessionEvent[]) => {
  for (const event of events)
    turn.transport.emit("remote-session:event", { chatId: turn.chatId, seq: ++seq, event });
};
const begin = (source = "phone"): SessionEvent => ({
  kind: "turn-start",
  data: { source, turnId: "t", prompt: "From the phone" },
});
const say = (text: string): SessionEvent => ({ kind: "delta", data: { type: "content", text } });
const branch = () => chatStore.getState().getBranchMessages(turn.chatId);
const showPanel = () => render(<RemoteTurnPanel sessionId={turn.chatId} />);

it("shows a turn of another device below the shown branch, until the host's history has it", async () => {
  // A turn with the source `desktop` is this window's own, so nothing is mirrored and the branch
  // keeps its two messages.
  tell(begin("desktop"), say("my own"));
  expect(branch()).toHaveLength(2);

  // The start is sent twice on purpose: the second must not add another prompt. The two deltas
  // join into one text, "Hello".
  tell(begin(), begin(), say("Hel"), say("lo"));
  tell({ kind: "tool-call", data: { id: "a", name: "Bash", input: { command: "ls" } } });
  expect(branch().map(({ isUser }) => isUser)).toEqual([true, false, true, false]);
  expect(branch()[3].parent_id).toBe(branch()[2].id);
  expect(branch()[3].messageData).toMatchObject({
    isStreaming: true,
    responseContent: [{ content: "Hello" }, { content: { eventType: "call", toolName: "Bash" } }],
  });
  tell({ kind: "turn-end", data: { status: "completed" } });
  expect((branch()[3].messageData as AssistantMessageData).isStreaming).toBe(false);
  // Mirrored messages live only in this window, so showing them must not write to the host's
  // history.
  expect(turn.transport.sent.filter(([channel]) => channel === "chat:commit-conversation-history")).toEqual(
    [],
  );

  // By now the delayed read has run. The host's history lacks the mirrored prompt and reply, so
  // the four messages are two again.
  await vi.advanceTimersByTimeAsync(500);
  expect(branch()).toHaveLength(2);
});

it("asks here what the other device's turn wants to know", () => {
  const request: PermissionRequest = {
    requestId: "r",
    chatId: turn.chatId,
    projectPath: "",
    permissionInfo: { type: "bash", fullCommand: "ls" },
    toolCall: { id: "a", name: "Bash", args: { command: "ls" } },
  };
  tell(begin(), { kind: "permission-request", data: request });
  showPanel();
  expect(screen.getByText("Bash: ls")).toBeTruthy();
  fireEvent.click(screen.getByText("Always allow"));
  expect(turn.transport.sent).toContainEqual([
    "remote-session:permission-response",
    { requestId: "r", approved: true, saveToChat: true },
  ]);
  // Once answered, the request is gone from the panel, so it can't be answered a second time.
  expect(screen.queryByText("Always allow")).toBeNull();
});

// Each row has the end of the test's name, the events between the turn's start and end, and the
// panel's whole text, with null for an empty panel.
it.each<[string, SessionEvent[], string | null]>([
  ["nothing of a turn that went well", [], null],
  ["a failure", [{ kind: "error", data: { message: "No credit" } }], "The turn failed: No credit"],
  [
    "who settled a request",
    [
      {
        kind: "permission-resolved",
        data: { requestId: "r", resolvedBy: "user", allowed: false, resolvedByDevice: "Phone" },
      },
    ],
    "Denied on Phone",
  ],
  [
    "a request that nobody answered",
    [{ kind: "permission-resolved", data: { requestId: "r", resolvedBy: "timeout", allowed: false } }],
    "The request timed out and was declined",
  ],
])("tells afterwards %s", (_what, events, text) => {
  tell(begin(), ...events, { kind: "turn-end", data: { status: "done" } });
  const { container } = showPanel();
  // Empty text becomes null here, to match the first row.
  expect(container.textContent || null).toBe(text);
});

it("shows what is about to run in one line, and only questions that ask something", () => {
  // One character more than the 220 that are shown, so the last gives way to an ellipsis. The
  // tool's name isn't part of that count.
  const command = "x".repeat(221);
  const toolCall = { id: "a", name: "Bash", args: { command } };
  expect(permissionDetailLine({ toolCall } as unknown as PermissionRequest)).toBe(
    `Bash: ${"x".repeat(220)}…`,
  );
  // Without arguments, an empty object is shown after the name.
  const bareCall = { toolCall: { id: "a", name: "Stop" } } as unknown as PermissionRequest;
  expect(permissionDetailLine(bareCall)).toBe("Stop: {}");
  // The option without a label is dropped, and so is the question without text.
  const options = [{ label: "Yes" }, { label: "" }];
  expect(
    readQuestions({ type: "question", questions: [{ question: "" }, { question: "Tea?", options }] }),
  ).toEqual([{ question: "Tea?", options: [{ label: "Yes" }] }]);
  // With an empty list, the single `question` field is used instead.
  expect(readQuestions({ type: "question", questions: [], question: "Tea?" })).toEqual([
    { question: "Tea?" },
  ]);
});

it("tells that the chat was taken to another branch, and not that its newest message is still on its way", async () => {
  const known = chatStore.getState().getBranchMessages(turn.chatId);
  const { historyRevision = 0 } = chatStore.getState().getChatStateBySession(turn.chatId) ?? {};
  // A sibling of the newest message: it has the same parent but another id, so it stands for a
  // second branch.
  const other = { ...known[1], id: "other" };
  // Lets the host answer with this history, announces its revision and returns the text of a newly
  // rendered panel. Advancing by 0 ms lets the pending promises finish. The active path always
  // ends in `other`.
  const hear = async (revision: number, messages: ChatMessage[]) => {
    const activeBranchPath = [known[0].id, "other"];
    turn.transport.answer("chat:get-conversation-history", () => ({ messages, activeBranchPath, revision }));
    tell({ kind: "meta", data: { historyRevision: revision } });
    await vi.advanceTimersByTimeAsync(0);
    return render(<RemoteTurnPanel sessionId={turn.chatId} />).container.textContent;
  };
  tell(begin("desktop"), { kind: "turn-end", data: { status: "done" } });
  // The window's newest message is missing from this history altogether, so `accept` takes it for
  // one not stored yet and notes no move.
  expect(await hear(historyRevision + 1, [known[0], other])).toBe("");
  // Puts the window back on its own branch. The revision lies between the two announced ones, so
  // the next still counts as newer.
  chatStore.getState().acceptConversationSnapshot(turn.chatId, {
    messages: known,
    activeBranchPath: known.map(({ id }) => id),
    revision: historyRevision + 2,
  });
  // Now the history does contain the window's newest message, but the active path leaves it out,
  // which means that the chat moved.
  expect(await hear(historyRevision + 3, [...known, other])).toContain("different branch in another window");
});

it("offers chats of other projects, five at most and each once", () => {
  // There are no tabs to open a chat in here, so each call ends in an offer. Chat 3 comes a second
  // time at the end.
  for (const id of [1, 2, 3, 4, 5, 6, 3])
    expect(openPhoneChat({ chatId: `c${id}`, projectPath: "/work/other", reason: "created" })).toBe(
      "unavailable",
    );
  const ids = usePhoneChatOfferStore.getState().offers.map(({ chatId }) => chatId);
  // After the first six, the list is c6, c5, c4, c3, c2, since c1 fell off the end. The repeated
  // c3 then moves to the front without pushing out another.
  expect(ids).toEqual(["c3", "c6", "c5", "c4", "c2"]);
});
