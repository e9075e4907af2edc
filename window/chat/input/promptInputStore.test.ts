// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createBridge } from "../../bridge/createBridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { findProjectStorageKeys, getProjectStorageItem, useGlobalStore } from "../../core";
import { useFileBrowserStore } from "../../files";
import { messageIdOf } from "./drafts";
import { promptInputStore } from "./promptInputStore";

const PROJECT = "/work/drafts";
const input = () => promptInputStore.getState();
/** Shows the chat again as after a restart, from what was stored. */
const reload = (id: string) => {
  // The store loads a chat only when the active id changes, so the chat must be left before it is
  // selected again.
  input().resetToIdle();
  // With no entry in the map, `openInput` has to build the input from the stored modes instead of
  // returning the one in memory.
  input()._inputsBySession.delete(id);
  input().setActiveSession(id);
  return input().promptInput;
};

// The store outlives each test and `_inputsBySession` isn't cleared here, so a chat id used by an
// earlier test still has its old input.
beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  useGlobalStore.setState({ workspaceMode: "code" });
  input().setCurrentPath(PROJECT);
});
afterEach(() => vi.useRealTimers());

it("writes a draft every two seconds while the user types without a pause", () => {
  input().setActiveSession("s");
  // The 21 edits come 100 ms apart and span 2100 ms, so a write that only waited for a pause would
  // not have happened yet.
  for (let letters = 1; letters <= 21; letters++) {
    input().persistEditorState("s", "{}", "a".repeat(letters));
    vi.advanceTimersByTime(100);
  }
  expect(findProjectStorageKeys(PROJECT, "draft:")).toHaveLength(1);
});

it("writes a draft once typing pauses, into the project where it was typed", () => {
  const stored = () =>
    findProjectStorageKeys(PROJECT, "draft:").map((key) => getProjectStorageItem(PROJECT, key));
  input().setActiveSession("a");
  for (const text of ["H", "He", "Hey"]) {
    // `persistEditorState` hands its text to the scheduled write only. `setText` puts it into the
    // input, from which the later mention write takes "Hey".
    input().setText(text);
    input().persistEditorState("a", `{"${text}":1}`, text);
    vi.advanceTimersByTime(300);
  }
  // The last edit is 300 ms old here. The 200 ms below bring the pause to 500 ms, and the draft is
  // written.
  expect(stored()).toEqual([]);
  // The project was determined when the write was scheduled, so switching before it is due must
  // not redirect the draft.
  input().setCurrentPath("/work/other");
  vi.advanceTimersByTime(200);
  expect(stored()).toMatchObject([{ draft: { text: "Hey", editorStateJSON: '{"Hey":1}' } }]);

  input().setCurrentPath(PROJECT);
  const mention = { kind: "file", path: "/p/x.ts", displayName: "x.ts", relativePath: "x.ts" } as const;
  // Mentions are stored at once, in the project that is current now, so no timer has to advance
  // but the path had to be set back.
  input().persistFileMentionContexts("a", [mention]);
  expect(stored()).toMatchObject([{ draft: { text: "Hey", fileMentionContexts: [mention] } }]);
  input().persistEditorState("a", null, "");
  expect(input().promptInput.fileMentionContexts).toEqual([]);
  expect(stored()).toMatchObject([{ draft: null }]);
});

it("puts messages that come back before what was written since", () => {
  input().setActiveSession("c");
  input().setInput("c", { text: "draft", images: ["data:x"] });
  // The blank message adds no line, and the images are joined in the same order as the texts.
  input().giveBack("c", [{ text: "a", images: ["data:a"] }, { text: " " }, { text: "b" }], PROJECT);
  expect(input().promptInput).toMatchObject({ text: "a\nb\ndraft", images: ["data:a", "data:x"] });
});

// The first column also serves as the chat id, which gives each row an input of its own.
it.each([
  ["nothing", "", ["yes"], "yes"],
  ["nothing, and two were left", "", ["yes", "and no"], "yes\nand no"],
  ["something else", "no", ["yes"], "yes\nno"],
])("recalls a message that was left after %s was typed", async (chat, typed, left, text) => {
  const transport = createFakeTransport();
  transport.answer("unsent:find-drafts", () => ({
    left: left.map((text, at) => ({ id: `${at}`, draft: { text }, modifiedAt: at })),
    elsewhere: null,
  }));
  Object.assign(window, createBridge(transport, { isDictationWindow: false, isExecutorWindow: false }));
  // Not awaited yet, so that the typing below happens while the drafts are still being fetched.
  const recalled = input().recall(chat, PROJECT);
  if (typed) input().setInput(chat, { text: typed });
  await recalled;
  // One message in an untouched chat is taken over as it is. Several messages, or typed text, go
  // through `giveBack`, which puts "yes" above "no".
  expect(input().getInput(chat).text).toBe(text);
  // A single message that is still unchanged keeps its id.
  expect(messageIdOf(chat) === "0").toBe(text === "yes");
});

it("knows no manual mode in the studio", () => {
  input().setActiveSession("b");
  input().setWorkflowMode("manual");
  expect(reload("b").workflowMode).toBe("manual");
  // This chat has no workspace mode of its own, so the global one decides. The stored "manual" is
  // then read as "agentic".
  useGlobalStore.setState({ workspaceMode: "studio" });
  expect(reload("b").workflowMode).toBe("agentic");
  input().setWorkflowMode("manual");
  expect(input().promptInput.workflowMode).toBe("agentic");
});

it("takes nothing from the active chat's selected files when another one changes its mode", () => {
  const selected = () => useFileBrowserStore.getState().selectedPaths.size;
  input().setActiveSession("a");
  // It takes two files, since a selection of one is kept in agentic mode too.
  useFileBrowserStore.getState().setSelectedPaths(["x.ts", "y.ts"]);
  input().setWorkflowMode("agentic", "b");
  expect(selected()).toBe(2);
  input().setWorkflowMode("agentic");
  expect(selected()).toBe(0);
});

it("drops a picked suggestion with the last of its text", () => {
  input().setActiveSession("c");
  input().setInput("c", { text: "Fix it", pendingShortcut: { kind: "fix", prompt: "Fix it" } });
  // Any text that isn't blank keeps the suggestion, even if it no longer resembles the prompt.
  input().setText("x");
  expect(input().promptInput.pendingShortcut).not.toBeNull();
  input().setText("  ");
  expect(input().promptInput.pendingShortcut).toBeNull();
});

it("answers a default for a chat it doesn't know, without making one", () => {
  // Unlike `openInput`, `getInput` doesn't add the default to the map.
  expect(input().getInput("unknown").text).toBe("");
  expect(input().hasInput("unknown")).toBe(false);
});
