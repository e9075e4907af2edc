import { mkdtemp, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { PermissionMode, type SavedDagState } from "../../contract";
import { createShells } from "../agent/commands/shells";
import type { Tool, ToolContext } from "../agent/tools/tool";
import { createToolTable } from "../agent/tools/toolTable";
import { PlanOwners } from "../chats/planOwners";
import type { FileChanges } from "../fileChanges/fileChanges";
import { taskGraphChannels } from "./channels";

function open() {
  const tools = createToolTable(() => [{ name: "Read" }, { name: "Forbidden" }] as Tool[]);
  const shells = createShells();
  const atEnd: (() => unknown)[] = [() => shells.stopAll()];
  const { requests, tools: own } = taskGraphChannels({
    windows: { send: () => {}, onPageGone: () => () => {}, list: () => [] },
    agent: { tools, shells },
    chats: { plans: new PlanOwners() },
    fileChanges: { share: async () => {} } as unknown as FileChanges,
    autoCommits: { commit: async () => {}, leaveOut: () => {} },
    known: { at: (folder) => ({ id: folder, folder }) },
    ending: { before: (work) => void atEnd.push(work) },
  });
  return { tools, own, requests, end: () => Promise.all(atEnd.map((work) => work())) };
}

it("tells no result of tests that the host's end breaks off", async () => {
  const project = await mkdtemp(join(tmpdir(), "broken-off-"));
  onTestFinished(() => rm(project, { recursive: true }));
  await writeFile(join(project, "run.sh"), "touch begun; sleep 60");
  const { requests, end } = open();
  const answered = vi.fn();
  const result = requests["tdd:run-tests"]({ windowId: "a", pageId: "a" }, "run.sh", project);
  Promise.resolve(result).then(answered, answered);
  await vi.waitFor(() => stat(join(project, "begun")), 5000);
  await end();
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(answered).not.toHaveBeenCalled();
});

it("keeps a child's limits when another window lets go of its chat", async () => {
  const { tools, requests } = open();
  const [own, other] = ["own", "other"].map((id) => ({ windowId: id, pageId: id }));
  const child = { childSessionId: "child", parentSessionId: "chat", taskId: "a", allowedTools: ["Read"] };
  const offered = async () =>
    (await tools.offer({ chatId: "child", preset: {}, mode: () => PermissionMode.EverythingYes })).map(
      ({ name }) => name,
    );

  await requests["dag:claim-plan"](own, { sessionId: "chat" });
  await requests["dag:register-child"](own, child);
  await requests["dag:unregister-child"](other, child);
  expect(await offered()).toEqual(["Read"]);
  await requests["dag:unregister-child"](own, child);
  expect(await offered()).toContain("Forbidden");
});

it("tells the chat that a task was skipped, not completed", async () => {
  const { own, requests } = open();
  const page = { windowId: "a", pageId: "a" };
  const task = { id: "month", title: "Month", description: "", dependencies: [], status: "in_progress" };
  await requests["dag:restore-state"](page, "chat", { tasks: [task] } as unknown as SavedDagState);
  await requests["dag:complete-task"](page, {
    sessionId: "chat",
    taskId: "month",
    completedBy: "",
    projectPath: "/p",
  });
  const offered = await own({
    chatId: "chat",
    preset: {},
    mode: () => PermissionMode.EverythingYes,
    options: { disableDAGTools: false },
  });
  const inspect = offered.find(({ name }) => name === "InspectDAGTask") as Tool;
  const call = await inspect.prepare({}, { chatId: "chat" } as ToolContext);
  expect(await call.run()).toEqual({
    raw: "month [skipped] Month: Skipped by the user; nothing of it was built.",
  });
});
