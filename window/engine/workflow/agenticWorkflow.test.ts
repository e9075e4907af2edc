// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { type ModelPreset, WENT_ON_ALONE } from "../../../contract";
import { chatStore, type PlanTask } from "../../chat";
import { useGlobalStore } from "../../core";
import { registerAgents } from "../agents/agentRegistry";
import { seemsLikeApproval } from "../agents/plan/plans";
import { orchestrationService } from "../orchestration/orchestrationService";
import { openChat } from "../testing/openChat";
import { passTime } from "../testing/passTime";
import { lastWords, playModel } from "../testing/playModel";

let chat: ReturnType<typeof openChat>;
beforeEach(() => {
  // The clock must be fake before any request is made, since playModel sends its events from a
  // timer that passTime then runs.
  vi.useFakeTimers();
  registerAgents();
  chat = openChat();
  const mainModelPreset = {
    provider_id: useGlobalStore.getState().providers[0].id,
    model: "m",
    apiEndpoint: "https://models.example",
    max_tokens: 100_000,
  } as ModelPreset;
  chatStore.getState().updateChatState({ mainModelPreset }, chat.chatId);
});
afterEach(() => vi.useRealTimers());

const tasksWith = (...statuses: PlanTask["status"][]): PlanTask[] =>
  statuses.map((status, index) => ({ id: `t${index + 1}`, title: `Task ${index + 1}`, status }));
const setPlan = (...statuses: PlanTask["status"][]) =>
  chatStore.getState().setApprovedPlan(chat.chatId, { tasks: tasksWith(...statuses), currentTaskIndex: -1 });
const plan = () => chatStore.getState().getChatStateBySession(chat.chatId)?.approvedPlan;
const send = () =>
  passTime(orchestrationService.handleUserMessage({ sessionId: chat.chatId, userText: "Go" }));

it("works a plan off by itself, and forgets it when every task is done", async () => {
  const completed = vi.fn();
  orchestrationService.on("workflow_completed", completed);
  setPlan("pending", "pending");
  const requests = playModel(chat.transport, ["One."], ["Two."]);
  // Both tasks are completed once the second request is out, so no third one follows. setPlan
  // changes the store and so calls this listener again; the status check ends that recursion.
  const listen = chatStore.subscribe(() => {
    if (requests.length === 2 && plan()?.tasks.some(({ status }) => status !== "completed"))
      setPlan("completed", "completed");
  });
  await send();
  listen();
  expect(requests).toHaveLength(2);
  expect(lastWords(requests[1])).toMatch(/### Task 1: Task 1 \(t1\).*in_progress.*continue implementing/s);
  expect(plan()).toBeNull();
  expect(completed).toHaveBeenCalledOnce();
  orchestrationService.off("workflow_completed", completed);
});

it("pauses with tasks left when a reply was broken off or said nothing", async () => {
  setPlan("pending");
  // The empty script sends just the end event, so the second reply has no content. The run then
  // pauses instead of continuing, although t1 is still pending.
  const requests = playModel(chat.transport, ["One."], []);
  await send();
  expect(requests).toHaveLength(2);
  expect(plan()?.tasks).toHaveLength(1);
});

it.each(["by its plan", "by news of its own tasks"])(
  "stops a chat that goes on without end %s, says so, and goes on when the user wants it",
  async (reason) => {
    const send = (userText: string, isHidden = false) =>
      passTime(orchestrationService.handleUserMessage({ sessionId: chat.chatId, userText, isHidden }));
    // 200 scripts are more than the chat may use, so the limit ends it and not a lack of answers.
    const requests = playModel(chat.transport, ...Array.from({ length: 200 }, () => ["More."]));
    if (reason === "by its plan") setPlan("pending");
    await send("Go");
    // Hidden messages without a tool result don't restart the count of replies. "Go" makes request
    // 1, turns 1 to 100 make requests 2 to 101, and the last two turns are refused.
    if (reason !== "by its plan") for (let turn = 1; turn <= 102; turn++) await send("It has ended.", true);
    // The first reply isn't counted as one that the chat added alone. Request 101 therefore counts
    // as 100, which is still allowed, and the next would count as 101.
    expect(requests).toHaveLength(101);
    const last = chatStore.getState().getBranchMessages(chat.chatId).at(-1);
    expect(last?.messageData).toMatchObject({ stopReason: "error", errorMessage: WENT_ON_ALONE });
    expect(chatStore.getState().getChatStateBySession(chat.chatId)?.hasError).toBe(true);

    // With the plan gone, the visible "Continue" restarts the count and gets one reply; a pending
    // task would let the chat go on by itself again.
    chatStore.getState().clearApprovedPlan(chat.chatId);
    await send("Continue");
    expect(requests).toHaveLength(102);
  },
);

// An approving word isn't enough: "ok but change the name" contains one and must still be read as
// no approval.
it.each([
  ["ok thanks", true],
  ["looks good", true],
  [" Proceed ", true],
  ["look", true],
  ["ok but change the name", false],
  ["is it done?", false],
  ["good, however wait", false],
  ["I would like something else that is good", false],
])("reads %j as an approval: %s", (text, expected) => expect(seemsLikeApproval(text)).toBe(expected));
