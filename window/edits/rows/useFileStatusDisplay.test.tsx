// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { DecidedFiles } from "../../../contract";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { chatStore } from "../../chat";
import { fileStateStore } from "../fileDiffs/fileStateStore";
import { BulkFileActionsBar } from "./BulkFileActionsBar";
import { UnshownFileDiffRows } from "./UnshownFileDiffRows";
import { useFileStatusDisplay } from "./useFileStatusDisplay";

/**
 * The fake disk, by full path. The handlers below read and write it, so the tests see here what
 * reached the files.
 */
let disk: Record<string, string | null>;
const store = () => fileStateStore.getState();
/**
 * Merges one search/replace edit into the store, as a reply would. The bulk bar is drawn only if
 * no edit counts as one of a tool, and the first test needs that bar with these IDs.
 */
const merge = (messageId: string, filepath: string, search: string, replace: string) =>
  store().mergeFileDiff(
    { chatId: "chat", messageId, filepath, toolCallId: `legacy:${filepath}` },
    {
      textToMerge: `<<<<<<< SEARCH\n${search}\n=======\n${replace}\n>>>>>>> REPLACE`,
      fileEditDescription: `Edit ${filepath}`,
    },
    { projectPath: "/app" },
  );

/**
 * Joins the real hook with the real rows and bar. The message's state is read again at each
 * render, and the hook's subscription to the store causes those renders.
 */
function Edits({ messageId, isLatest = true }: { messageId: string; isLatest?: boolean }) {
  const messageDiffState = store().getDiffStateByMessage("chat", messageId);
  const display = useFileStatusDisplay({
    chatId: "chat",
    messageId,
    messageDiffState,
    isLatestMessage: isLatest,
    isGenerating: false,
  });
  // Empty sets say that no edit was drawn inline, so the rows appear here.
  const none = new Set<string>();
  return (
    <>
      <UnshownFileDiffRows
        {...display}
        fileDiffs={messageDiffState?.fileDiffs}
        inlineRenderedDiffKeys={none}
        contentToolCallIds={none}
        messageId={messageId}
        isLatestMessage={isLatest}
        currentPath="/app"
      />
      {display.showBulkActionsNoErrors && <BulkFileActionsBar {...display} fileCount={2} />}
    </>
  );
}

beforeEach(() => {
  disk = { "/app/a.ts": "one\n", "/app/b.ts": "two\n" };
  const host = createFakeTransport();
  host.answer("chat:staysInProject", () => true);
  host.answer("read-file-content", (path: string) => disk[path] ?? null);
  // Answers one entry per file in the order of the request, where null means that there was no
  // error. `write` is missing if a decision leaves the text as it was, and the disk is then left
  // alone.
  host.answer("fcs:writeDecided", ({ files }: DecidedFiles) =>
    files.map(({ filePath, write }) => {
      if (write) disk[filePath] = write.content;
      return null;
    }),
  );
  host.answer("chat:get-chat-file-diffs", () => ({}));
  host.answer("chat:save-chat-file-diffs", () => true);
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  chatStore.setState({ currentPath: "/app" });
  // The store outlives a test, so the edits that the previous one merged are dropped.
  store()._chatToDiffMap.clear();
});
afterEach(cleanup);

const outcomeButtons = () => screen.getAllByTestId("file-diff-row-action-button");

// Writes are asynchronous, and a file can change before the buttons show it. The test therefore
// waits for the disk and then for the button's new state before it goes on to the next click.
test("one file is accepted and taken back by its row, all by the bar", async () => {
  await merge("m", "a.ts", "one", "1");
  await merge("m", "b.ts", "two", "2");
  render(<Edits messageId="m" />);
  expect(screen.getByText("Edit a.ts")).toBeTruthy();
  fireEvent.click(outcomeButtons()[0]);
  await waitFor(() => expect(disk).toEqual({ "/app/a.ts": "1\n", "/app/b.ts": "two\n" }));
  await waitFor(() => expect(outcomeButtons()[0].getAttribute("aria-label")).toBe("Undo File Edits"));
  fireEvent.click(screen.getByRole("button", { name: "Accept All" }));
  await waitFor(() => expect(disk["/app/b.ts"]).toBe("2\n"));
  await waitFor(() =>
    expect(screen.getByRole("button", { name: "Accept All" }).hasAttribute("disabled")).toBe(true),
  );
  fireEvent.click(screen.getByRole("button", { name: "Reset All" }));
  await waitFor(() => expect(disk).toEqual({ "/app/a.ts": "one\n", "/app/b.ts": "two\n" }));
});

// With `isLatest` false, the hook first asks whether the edit still fits. The file no longer
// contains "one", so the click opens the diff view for that message and writes nothing.
test("an older edit that no longer fits its file isn't applied but shown", async () => {
  await merge("old", "a.ts", "one", "1");
  await merge("new", "a.ts", "nowhere", "x");
  disk["/app/a.ts"] = "something else\n";
  render(<Edits messageId="old" isLatest={false} />);
  fireEvent.click(outcomeButtons()[0]);
  await waitFor(() =>
    expect(chatStore.getState().getChatStateBySession("chat")).toMatchObject({
      viewMode: "diff",
      openedMessageInDiffUI: "old",
    }),
  );
  expect(disk["/app/a.ts"]).toBe("something else\n");
});
