// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ChatMessage, DecidedFiles } from "../../../contract";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { chatStore } from "../../chat";
import { fileStateStore } from "../fileDiffs/fileStateStore";
import { MessageDiffView } from "./MessageDiffView";

/**
 * The file texts by absolute path, read and written through the faked host, so a test sees here
 * what a decision really wrote.
 */
let disk: Record<string, string | null>;
const retry = vi.fn();
/**
 * Fetches the state anew at each call, since a state kept from before an action could be outdated.
 */
const store = () => fileStateStore.getState();
/**
 * Keys go to the body unless a target is given, as when no field has the focus.
 */
const press = (key: string, target: Element = document.body) => fireEvent.keyDown(target, { key });
/** Waits until a decision is drawn, since only then the next change is selected. */
const drawn = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
const chatState = () => chatStore.getState().getChatStateBySession("chat");

// The host's answers come first, because the merge at the end already works on the faked file.
// Each test then starts with a merged edit of three changes, none of them decided.
beforeEach(async () => {
  disk = { "/app/a.ts": "one\ntwo\nthree\nfour\nfive\n" };
  const host = createFakeTransport();
  host.answer("chat:staysInProject", () => true);
  host.answer("read-file-content", (path: string) => disk[path] ?? null);
  // Gives one answer for each file, in the order of the request. An entry without `write` leaves
  // the disk as it is.
  host.answer("fcs:writeDecided", ({ files }: DecidedFiles) =>
    files.map(({ filePath, write }) => {
      if (write) disk[filePath] = write.content;
      return null;
    }),
  );
  host.answer("highlight-syntax", (lines: string[]) => lines);
  host.answer("chat:get-chat-file-diffs", () => ({}));
  host.answer("chat:save-chat-file-diffs", () => true);
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  const reply = { id: "reply", isUser: false } as ChatMessage;
  // The reply is the session's only message, so the view treats it as the latest and shows the
  // stored merge instead of applying the edit again.
  chatStore.setState({ currentPath: "/app", _messagesBySession: new Map([["chat", [reply]]]) });
  // The store outlives a single test, so edits of the test before have to go.
  store()._chatToDiffMap.clear();
  // Each pair puts one line in capitals, such as "one" to "ONE". The untouched lines "two" and
  // "four" keep the three changes apart.
  const pair = (search: string) =>
    `<<<<<<< SEARCH\n${search}\n=======\n${search.toUpperCase()}\n>>>>>>> REPLACE\n`;
  await store().mergeFileDiff(
    { chatId: "chat", messageId: "reply", filepath: "a.ts" },
    { textToMerge: pair("one") + pair("three") + pair("five") },
    { projectPath: "/app" },
  );
});
afterEach(cleanup);

test("keys decide change by change, unless somebody types or a dialog lies over them", async () => {
  render(
    <>
      <input aria-label="elsewhere" />
      <div role="dialog" />
      <MessageDiffView chatId="chat" messageId="reply" isActive onRetryPrompt={retry} />
    </>,
  );
  // The blocks are built asynchronously, so the buttons appear some time after the first render.
  await waitFor(() => expect(screen.getAllByRole("button", { name: "Accept Change" })).toHaveLength(3));
  for (const key of "add") press(key, screen.getByLabelText("elsewhere"));
  for (const key of "ad") press(key, screen.getByRole("dialog"));
  press("Escape", screen.getByLabelText("elsewhere"));
  await drawn();
  // An empty stack shows that none of these keys was taken as a decision. Waiting for the drawing
  // first gives a wrong one time to show up.
  expect(store().getDiffStateByMessage("chat", "reply")?._actionStack).toEqual([]);
  expect(chatState()?.viewMode).not.toBe("chat");

  // Accepting the first change writes "ONE" alone; changes that are still open stay out of the
  // file.
  press("a");
  await waitFor(() => expect(disk["/app/a.ts"]).toBe("ONE\ntwo\nthree\nfour\nfive\n"));
  await waitFor(() => expect(screen.getAllByRole("button", { name: "Accept Change" })).toHaveLength(2));
  await drawn();
  // Rejecting "three" leaves the file's text as it was, so the number of buttons is what shows
  // that the decision was taken.
  press("d");
  await waitFor(() => expect(screen.getAllByRole("button", { name: "Accept Change" })).toHaveLength(1));
  await drawn();
  // The capital letter accepts what is still open in the file. That is just "five" by now, and the
  // rejected "three" stays in small letters.
  press("A");
  await waitFor(() => expect(disk["/app/a.ts"]).toBe("ONE\ntwo\nthree\nfour\nFIVE\n"));
  // A finished file has no buttons for single decisions, but "Undo" still reverts the last one.
  await waitFor(() => expect(screen.getByText("All Changes Complete")).toBeTruthy());
  await waitFor(() => expect(screen.queryAllByRole("button", { name: "Undo Decision" })).toHaveLength(0));
  // One action each for "a", "d" and "A".
  expect(store().getDiffStateByMessage("chat", "reply")?._actionStack).toHaveLength(3);
  // Takes back "A" alone, so "FIVE" becomes "five" again while "ONE" from the first action stays.
  fireEvent.click(screen.getByRole("button", { name: "Undo" }));
  await waitFor(() => expect(disk["/app/a.ts"]).toBe("ONE\ntwo\nthree\nfour\nfive\n"));
});

test("accepting the rest keeps what was rejected, and Escape hands the edit back to its question", async () => {
  render(<MessageDiffView chatId="chat" messageId="reply" isActive onRetryPrompt={retry} />);
  await waitFor(() => expect(screen.getAllByRole("button", { name: "Revert Change" })).toHaveLength(3));
  // Index 1 is the change of "three", which must still be in small letters once the rest is
  // accepted.
  fireEvent.click(screen.getAllByRole("button", { name: "Revert Change" })[1]);
  await waitFor(() => expect(screen.getAllByRole("button", { name: "Revert Change" })).toHaveLength(2));
  fireEvent.click(screen.getByRole("button", { name: "Remaining" }));
  await waitFor(() => expect(disk["/app/a.ts"]).toBe("ONE\ntwo\nthree\nfour\nFIVE\n"));
  press("Escape");
  // The view was opened without a tool call, so leaving it has no permission request to answer and
  // `pendingAutoFinalize` is null.
  expect(chatState()).toMatchObject({
    viewMode: "chat",
    openedMessageInDiffUI: null,
    pendingAutoFinalize: null,
  });
});

test("a decision that couldn't be written is open again, and the view says why", async () => {
  render(<MessageDiffView chatId="chat" messageId="reply" isActive onRetryPrompt={retry} />);
  await waitFor(() => expect(screen.getAllByRole("button", { name: "Accept Change" })).toHaveLength(3));
  // Changes the file behind the view's back. The lines "one" and "five", which the edit wants to
  // replace, are gone.
  disk["/app/a.ts"] = "1\ntwo\nthree\nfour\n5\n";
  fireEvent.click(screen.getByRole("button", { name: "Remaining" }));
  await waitFor(() => expect(screen.getByRole("status").textContent).toContain("it has changed meanwhile"));
  // Nothing visible marks the end of the failed decision, so a fixed wait makes sure that the
  // changes are open and stay open.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(screen.getAllByRole("button", { name: "Accept Change" })).toHaveLength(3);
  expect(screen.queryByText("All Changes Complete")).toBeNull();
});

test("an edit whose text isn't in the file goes back to the model", async () => {
  // This edit is of the same reply and file as the one merged before each test. The view shows a
  // file's newest edit, so this is the one on screen.
  await store().mergeFileDiff(
    { chatId: "chat", messageId: "reply", filepath: "a.ts" },
    { textToMerge: "<<<<<<< SEARCH\nnothing like any of these lines\n=======\nx\n>>>>>>> REPLACE" },
    { projectPath: "/app" },
  );
  render(<MessageDiffView chatId="chat" messageId="reply" isActive onRetryPrompt={retry} />);
  fireEvent.click(await screen.findByRole("button", { name: "Retry Prompt" }));
  // The mock is shared by the tests and isn't reset, so the last call is the one that belongs to
  // this click.
  const { promptAppendMessage } = retry.mock.lastCall?.[0] ?? {};
  expect(promptAppendMessage).toContain("nothing like any of these lines");
});
