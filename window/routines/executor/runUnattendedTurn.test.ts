// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import { type ChatMessage, PermissionMode } from "../../../contract";
import { chatStore } from "../../chat";
import { orchestrationService } from "../../engine";
import { runUnattendedTurn } from "./runUnattendedTurn";

afterEach(() => {
  vi.clearAllTimers();
  vi.useRealTimers();
});

/**
 * The id is fixed, so the reply's fingerprint stays the same from second to second.
 */
const call = (eventType: string) => [{ type: "tool_event", content: { toolCallId: "1", eventType } }];

// The first column is both title and chat id, the last one the expected heartbeats. These come at
// second 0, 20, 40 and so on, which makes 16 up to second 300. The stalled turn gets 7: its first
// tick still sees the reply appear, so the 120 quiet seconds end at second 121, just after the
// beat at 120. The failed turn ends after three ticks, with only the beat at 0.
test.each<[string, (second: number) => object[], object, string, number]>([
  ["says nothing after its last call", () => call("result"), { isGenerating: true }, "stalled", 7],
  [
    "waits for a limit to pass",
    () => [],
    { isGenerating: true, rateLimitWait: { retryIn: 300, remaining: 9, attempt: 2, maxAttempts: 8 } },
    "going on",
    16,
  ],
  ["waits for a call", () => call("call"), { isGenerating: true }, "going on", 16],
  [
    "writes without pause",
    (second) => [{ type: "raw_text", content: "a".repeat(second) }],
    { isGenerating: true },
    "going on",
    16,
  ],
  ["has failed, and never settles", () => [], { isGenerating: false, hasError: true }, "ended", 1],
])("within five minutes, a turn that %s", async (chatId, segmentsAt, state, outcome, heartbeats) => {
  vi.useFakeTimers();
  // Never settles, so that an outcome can come only from the watch.
  vi.spyOn(orchestrationService, "handleUserMessage").mockReturnValue(new Promise(() => {}));
  const { updateChatState, _messagesBySession } = chatStore.getState();
  updateChatState(state, chatId);
  const heartbeat = vi.fn();
  const { signal } = new AbortController();
  const turn = runUnattendedTurn({
    chatId,
    prompt: "Go",
    mode: PermissionMode.ReadOnly,
    targetProject: "/app",
    project: null,
    studioProject: null,
    signal,
    heartbeat,
  });
  for (let second = 0; second < 300; second++) {
    // The watch reads the messages anew at each tick, so changing the map in place is enough.
    _messagesBySession.set(chatId, [
      { isUser: false, messageData: { responseContent: segmentsAt(second) } } as ChatMessage,
    ]);
    await vi.advanceTimersByTimeAsync(1000);
  }
  // A settled turn wins because it's first in the race; a pending one loses to the plain string.
  expect(await Promise.race([turn, "going on"])).toBe(outcome);
  expect(heartbeat).toHaveBeenCalledTimes(heartbeats);
});
