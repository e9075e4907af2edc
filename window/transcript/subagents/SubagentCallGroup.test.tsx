// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import type { PermissionRequest } from "../../../contract";
import { SubagentCallGroup } from "./SubagentCallGroup";
import { useSubagentPermissionStore } from "./subagentPermissionStore";

it("shows what an agent asks also while the group is folded", () => {
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  const request: PermissionRequest = {
    requestId: "r",
    chatId: "c",
    projectPath: "/p",
    subagentChatId: "first",
    permissionInfo: { type: "question", question: "Which port?" },
  };
  useSubagentPermissionStore.setState({
    byRequestId: new Map([["r", request]]),
    byAgentSession: new Map([["first", new Set(["r"])]]),
  });
  const items = ["first", "second"].map((session_id) => ({
    toolCallId: session_id,
    payload: { name: "SpawnAgent", raw: { status: "running", session_id } },
  }));
  const page = document.body.appendChild(document.createElement("div"));
  const root = createRoot(page);
  act(() => root.render(<SubagentCallGroup items={items} />));
  const timesAsked = () => page.querySelectorAll("[data-asks]").length;
  expect(timesAsked()).toBe(1);
  act(() => page.querySelector<HTMLElement>("[aria-expanded=true]")?.click());
  expect(page.querySelector("[data-testid=subagent-call]")).toBeNull();
  expect(timesAsked()).toBe(1);
  act(() => root.unmount());
});
