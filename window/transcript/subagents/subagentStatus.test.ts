import { expect, it } from "vitest";
import { readSubagentCall } from "./subagentStatus";

const call = { name: "SpawnAgent", args: { name: "Helper", prompt: "Work", background: true } };

it.each([
  ["that has begun", {}, "running", "· Running"],
  ["that works in the background", { raw: { status: "running", task_id: "task" } }, "running", "· Running"],
  ["that couldn't be started", { error: "Too many agents." }, "failed", "· Too many agents."],
])("tells how a call %s goes", (_what, result, status, activityLabel) => {
  const view = readSubagentCall({ payload: { ...call, ...result }, isLost: false, now: 0 });
  expect(view).toMatchObject({ status, activityLabel });
});
