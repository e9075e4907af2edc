/*
 * Checks how readSubagentCall turns a stored payload and a running task into a status, a label and
 * failure texts. The cases pass fixed facts with a clock of 0, so nothing depends on the real
 * time.
 */
import { expect, it } from "vitest";
import { ANSWER_MISSING, type BackgroundTask } from "../../../contract";
import { readSubagentCall } from "./subagentStatus";

/**
 * A call as it looks before anything has come back: arguments only, with no result and no error.
 */
const call = { name: "SpawnAgent", args: { name: "Helper", prompt: "Work", background: true } };

it.each([
  ["that hasn't begun", {}, "queued", "· Queued"],
  ["that works in the background", { raw: { status: "running", task_id: "task" } }, "running", "· Running"],
  ["that couldn't be started", { error: "Too many agents." }, "failed", "· Too many agents."],
])("tells how a call %s goes", (_what, result, status, activityLabel) => {
  // The extra fields are laid over the bare call. With none of them there is neither a stored
  // status nor a task, which gives "queued".
  const view = readSubagentCall({ payload: { ...call, ...result }, isLost: false, now: 0 });
  expect(view).toMatchObject({ status, activityLabel });
});

it("tells that an agent waits for its model's server", () => {
  // The task below also has a current activity, so this shows that a retry takes its place in the
  // label.
  const retry = { kind: "connection", attempt: 2, maxAttempts: 7, retryInMs: 1000 };
  const task = { status: "running", currentActivity: "Read a.ts", retry } as BackgroundTask;
  expect(readSubagentCall({ payload: call, task, isLost: false, now: 0 }).activityLabel).toBe(
    "· Connection interrupted — retrying (attempt 2/7)",
  );
});

it("says why an agent failed as the chat would, whether it was waited for or not", () => {
  const failed = {
    payload: { ...call, raw: { status: "failed", error: ANSWER_MISSING } },
    isLost: false,
    now: 0,
  };
  // A background agent's failure text arrives as the task's result, not as an error.
  const task = { status: "failed", result: ANSWER_MISSING } as BackgroundTask;
  const notice = "The model stopped without an answer. Continue, or switch to a different model.";
  expect(readSubagentCall(failed).error).toBe(notice);
  // Putting the bare call back removes the stored record, so the text can only come from the task.
  expect(readSubagentCall({ ...failed, payload: call, task }).result).toBe(notice);
});
