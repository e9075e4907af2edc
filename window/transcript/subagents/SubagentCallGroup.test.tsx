// @vitest-environment happy-dom
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { PermissionRequest } from "../../../contract";
import { ignoreStrayClicks } from "../../kit";
import { SubagentCallGroup } from "./SubagentCallGroup";
import { useSubagentPermissionStore } from "./subagentPermissionStore";

/**
 * Every request comes from the agent session `first`, which is also the id of the first call in
 * `draw`. That match is what makes the prompt appear.
 */
const request = (requestId: string): PermissionRequest => ({
  requestId,
  chatId: "c",
  projectPath: "/p",
  subagentChatId: "first",
  permissionInfo: { type: "question", question: "Which port?" },
});

let page: HTMLElement;
let root: Root;
/**
 * Draws two calls, with statuses by position. A status left out is `undefined`, which stands for
 * an agent that hasn't begun.
 */
const draw = (...statuses: string[]) => {
  const items = ["first", "second"].map((session_id, index) => ({
    toolCallId: session_id,
    payload: { name: "SpawnAgent", raw: { status: statuses[index], session_id } },
  }));
  act(() => root.render(<SubagentCallGroup items={items} />));
};
beforeEach(() => {
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  const ids = ["r", "s"];
  // Both maps must name the same requests: one finds a request by its id, the other lists the ids
  // by agent.
  useSubagentPermissionStore.setState({
    byRequestId: new Map(ids.map((id) => [id, request(id)])),
    byAgentSession: new Map([["first", new Set(ids)]]),
  });
  page = document.body.appendChild(document.createElement("div"));
  root = createRoot(page);
  draw("running", "running");
});
// Unmounting inside `act` lets the effects clean up before the next test.
afterEach(() => act(() => root.unmount()));

it("shows what an agent asks also while the group is folded", () => {
  const timesAsked = () => page.querySelectorAll("[data-asks]").length;
  expect(timesAsked()).toBe(1);
  // The first expanded button is the group's header, since the agent rows start folded.
  act(() => page.querySelector<HTMLElement>("[aria-expanded=true]")?.click());
  expect(page.querySelector("[data-testid=subagent-call]")).toBeNull();
  expect(timesAsked()).toBe(1);
});

it("takes a double click for the answer to one request, not also to the next", () => {
  // Installs the handling of stray clicks that this test relies on.
  ignoreStrayClicks();
  for (const detail of [1, 2])
    act(() => {
      // `detail` is the click count, so 2 marks the second half of a double click. The button is
      // looked up anew each time, because after the first answer it belongs to the request `s`.
      page
        .querySelector("[data-variant=no]")
        ?.dispatchEvent(new MouseEvent("click", { detail, bubbles: true }));
    });
  expect([...useSubagentPermissionStore.getState().byRequestId.keys()]).toEqual(["s"]);
});

it("marks agents as done only if all of them are", () => {
  draw("completed", "cancelled");
  // The matches come in document order: the group's header, then the completed row, then the
  // cancelled one. Comparing the SVG content tells which icon each shows.
  const [group, done, stopped] = [
    ...page.querySelectorAll("[data-testid=subagent-group] > button, [data-status]"),
  ].map((row) => row.querySelector("svg")?.innerHTML);
  expect(group).toBe(stopped);
  expect(group).not.toBe(done);
});

it("shows no agent at work before the first has begun", () => {
  draw();
  // Three are the header and both rows. Once the first agent runs, only the second row is still
  // queued.
  expect(page.querySelectorAll("[role=img][aria-label=queued]").length).toBe(3);
  draw("running");
  expect(page.querySelectorAll("[role=img][aria-label=queued]").length).toBe(1);
});
