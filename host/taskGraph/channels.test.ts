import { expect, it } from "vitest";
import { PermissionMode } from "../../contract";
import { createShells } from "../agent/commands/shells";
import type { Tool } from "../agent/tools/tool";
import { createToolTable } from "../agent/tools/toolTable";
import { PlanOwners } from "../chats/planOwners";
import { taskGraphChannels } from "./channels";

it("keeps a child's limits when another window lets go of its chat", async () => {
  const tools = createToolTable(() => [{ name: "Read" }, { name: "Forbidden" }] as Tool[]);
  const windows = { send: () => {}, onPageGone: () => () => {}, list: () => [] };
  const fileChanges = { share: async () => {} };
  const chats = { plans: new PlanOwners() };
  const { requests } = taskGraphChannels({
    windows,
    agent: { tools, shells: createShells() },
    chats,
    fileChanges,
  });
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
