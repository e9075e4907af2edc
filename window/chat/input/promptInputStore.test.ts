// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { getProjectStorageItem, setProjectStorageItem, useGlobalStore } from "../../core";
import { useFileBrowserStore } from "../../files";
import { draftIdsOf } from "./drafts";
import { promptInputStore } from "./promptInputStore";

const PROJECT = "/work/drafts";
const input = () => promptInputStore.getState();
/** as after a restart */
const reload = (id: string) => {
  input()._inputsBySession.delete(id);
  input().setActiveSession(id);
  return input().promptInput;
};

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  useGlobalStore.setState({ workspaceMode: "code" });
  input().setCurrentPath(PROJECT);
});
afterEach(() => vi.useRealTimers());

it("writes a draft once typing pauses, into the project where it was typed", () => {
  input().setActiveSession("a");
  for (const text of ["H", "He", "Hey"]) {
    input().setText(text);
    input().persistEditorState("a", `{"${text}":1}`, text);
    vi.advanceTimersByTime(300);
  }
  expect(getProjectStorageItem(PROJECT, "draft:a")).toBeNull();
  input().setCurrentPath("/work/other");
  vi.advanceTimersByTime(200);
  input().setCurrentPath(PROJECT);
  expect(reload("a")).toMatchObject({ text: "Hey", editorStateJSON: '{"Hey":1}' });

  const mention = { kind: "file", path: "/p/x.ts", displayName: "x.ts", relativePath: "x.ts" } as const;
  input().persistFileMentionContexts("a", [mention]);
  expect(reload("a").fileMentionContexts).toEqual([mention]);
  input().persistEditorState("a", null, "");
  expect(input().promptInput.fileMentionContexts).toEqual([]);
  expect(getProjectStorageItem(PROJECT, "draft:a")).toBeNull();
});

it("keeps a message that is given back with its own project while another is shown", () => {
  input().setActiveSession("c");
  input().setCurrentPath("/work/other");
  input().giveBack("c", { ...input().promptInput, text: "Unsent" }, PROJECT);
  input().setCurrentPath(PROJECT);
  expect(reload("c").text).toBe("Unsent");
});

it.each([
  ["nothing", "", "yes", true],
  ["the same words", "yes", "yes", false],
  ["something else", "no", "yes\nno", true],
])(
  "sends nothing under the id of an old draft that came after %s was typed",
  async (chat, typed, text, isPart) => {
    const old = JSON.stringify({ ids: ["old"], text: "yes" });
    setProjectStorageItem("drafts", `edited-file:${chat}`, { content: old, modifiedAt: 1 });
    const recalled = input().recall(chat, PROJECT);
    if (typed) input().setInput(chat, { text: typed });
    await recalled;
    expect(input().getInput(chat).text).toBe(text);
    const [own, ...others] = draftIdsOf(chat);
    expect(own).not.toBe("old");
    expect(others).toEqual(isPart ? ["old"] : []);
  },
);

it("knows no manual mode in the studio", () => {
  input().setActiveSession("b");
  input().setWorkflowMode("manual");
  expect(reload("b").workflowMode).toBe("manual");
  useGlobalStore.setState({ workspaceMode: "studio" });
  expect(reload("b").workflowMode).toBe("agentic");
  input().setWorkflowMode("manual");
  expect(input().promptInput.workflowMode).toBe("agentic");
});

it("takes nothing from the active chat's selected files when another one changes its mode", () => {
  const selected = () => useFileBrowserStore.getState().selectedPaths.size;
  input().setActiveSession("a");
  useFileBrowserStore.getState().setSelectedPaths(["x.ts", "y.ts"]);
  input().setWorkflowMode("agentic", "b");
  expect(selected()).toBe(2);
  input().setWorkflowMode("agentic");
  expect(selected()).toBe(0);
});

it("drops a picked suggestion with the last of its text", () => {
  input().setActiveSession("c");
  input().setInput("c", { text: "Fix it", pendingShortcut: { kind: "fix", prompt: "Fix it" } });
  input().setText("x");
  expect(input().promptInput.pendingShortcut).not.toBeNull();
  input().setText("  ");
  expect(input().promptInput.pendingShortcut).toBeNull();
});

it("answers a default for a chat it doesn't know, without making one", () => {
  expect(input().getInput("unknown").text).toBe("");
  expect(input().hasInput("unknown")).toBe(false);
});
