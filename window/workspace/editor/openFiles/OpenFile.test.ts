// @vitest-environment happy-dom
import type { IRange } from "monaco-editor";
import { expect, test, vi } from "vitest";
import type { UnsavedText } from "../../../../contract";
import { createBridge } from "../../../bridge";
import { createFakeTransport } from "../../../bridge/fakeTransport";
import { useGlobalStore } from "../../../core";
import { holdKeyboard } from "../../../keyboard";
import { OpenFile } from "./OpenFile";

/**
 * Hoisted because `vi.mock` runs before the imports and its factory uses this. `text` is the
 * model's content and `noteTyping` the listener registered last, so a test types by setting the
 * one and calling the other.
 */
const editor = vi.hoisted(() => ({ text: "", noteTyping: (_change: object) => {} }));
vi.mock("../../../kit", async (load) => ({
  ...(await load<object>()),
  // Only the loading of the editor is replaced. The rest of the kit stays real.
  loadCodeEditor: async () => ({
    Uri: { file: String },
    editor: {
      getModel: () => null,
      createModel: (text: string) => {
        editor.text = text;
        return {
          getValue: () => editor.text,
          getValueLength: () => editor.text.length,
          getAlternativeVersionId: () => 1,
          getLinesContent: () => editor.text.split("\n"),
          canUndo: () => false,
          undo() {},
          redo() {},
          pushStackElement() {},
          pushEditOperations: (_place: object, edits: { range: IRange; text: string }[]) => {
            // The split keeps each line end with its line, so joining the lines gives the text
            // back unchanged.
            const lines = editor.text.split(/(?<=\n)/);
            for (const { range, text } of edits.toReversed())
              lines.splice(range.startLineNumber - 1, range.endLineNumber - range.startLineNumber, text);
            editor.text = lines.join("");
          },
          dispose() {},
          createSnapshot: () => ({ read: () => null }),
          onDidChangeContent: (listener: typeof editor.noteTyping) => {
            editor.noteTyping = listener;
          },
        };
      },
    },
  }),
}));

/**
 * Opens a file on a fake host and waits until it has loaded. A `text` of null means that there is
 * no such file, and `left` is the unsaved text that the host has kept. Writing fails unless a test
 * gives another answer.
 */
async function open(path: string, text: string | null = "old", left: UnsavedText | null = null) {
  const host = createFakeTransport();
  host.answer("read-file-content", () => text);
  host.answer("get-file-size", () => 3);
  host.answer("write-file-content", () => {
    throw new Error("EACCES: permission denied");
  });
  // The tests of kept text compare their `modifiedAt` with this 5.
  host.answer("get-file-last-modified", () => 5);
  host.answer("unsaved-text:read", () => left);
  host.answer("unsaved-text:keep", () => null);
  // Must come before the `OpenFile` is made, since that begins to load at once.
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  const file = new OpenFile(path, "/p");
  await vi.waitFor(() => expect(file.getState().stage).not.toBe("loading"));
  return { file, host };
}

test("takes back the notice of a failed save when the user undoes the edits", async () => {
  const { file } = await open("/p/a.txt");
  const type = (text: string) => {
    editor.text = text;
    editor.noteTyping({});
  };
  type("new");
  // The host's error doesn't reach the caller: `save` resolves to false and leaves a notice.
  expect(await file.save()).toBe(false);
  expect(file.getState().notice?.kind).toBe("saveFailed");
  // The text equals the file's again, so there is nothing left to save and the notice has to go.
  type("old");
  await vi.waitFor(() => expect(file.getState()).toMatchObject({ edits: "none", notice: null }));
});

test("the studio saves when the user pauses, but not behind a dialog, and doesn't bring a deleted file back", async () => {
  // The store is shared by the tests in this file, so the mode is set back at the end.
  useGlobalStore.setState({ workspaceMode: "studio" });
  const { file, host } = await open("/p/letter.txt");
  const write = vi.fn(() => true);
  host.answer("write-file-content", write);
  vi.useFakeTimers();
  const typeAndPause = async (text: string) => {
    editor.text = text;
    editor.noteTyping({});
    // The async form also lets promises settle between the timers, which a save needs.
    await vi.advanceTimersByTimeAsync(3000);
  };
  const dialog = document.body.appendChild(document.createElement("div"));
  const close = holdKeyboard(dialog);
  await typeAndPause("new");
  expect(write).not.toHaveBeenCalled();
  // Closing the dialog is enough for the save to follow; the user needn't type again.
  close();
  await vi.advanceTimersByTimeAsync(3000);
  expect(write).toHaveBeenCalledTimes(1);
  // Set before the deletion is noted, so that a read from here on finds no file.
  host.answer("read-file-content", () => null);
  file.noteDeletion();
  await typeAndPause("newer");
  expect(write).toHaveBeenCalledTimes(1);
  // Some programs save by deleting a file and making it again.
  host.answer("read-file-content", () => "new");
  // The file is back with the text saved last, so "newer" is still unsaved and gets written
  // without more typing. This isn't awaited, since the clock stands still until the next line
  // moves it.
  void file.followDisk();
  await vi.advanceTimersByTimeAsync(3000);
  expect(write).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
  useGlobalStore.setState({ workspaceMode: "code" });
});

// Reports a change about every 10 ms while a read takes 50 ms. Reading may fill less than half of
// the time: if 400 ms pass, three reads (150 ms) are fine and four (200 ms) are too many.
test("a large file that keeps growing leaves the window time for other work", async () => {
  const { file, host } = await open("/p/large.log");
  const read = vi.fn(() => new Promise((resolve) => setTimeout(() => resolve("old"), 50)));
  host.answer("read-file-content", read as never);
  const start = performance.now();
  for (let change = 0; change < 30; change++) {
    void file.followDisk();
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
  file.close();
  expect(read.mock.calls.length * 50).toBeLessThan((performance.now() - start) / 2);
});

test("a file can be closed while its text is read again", async () => {
  const { file, host } = await open("/p/closing.txt");
  // Closes the file in the middle of the read. The text that arrives afterwards must not open it
  // again.
  host.answer("read-file-content", () => {
    file.close();
    return "new";
  });
  await file.followDisk();
  expect(file.getState().stage).toBe("closed");
});

test("a file that is gone has no text to save, until it is back", async () => {
  const { file, host } = await open("/p/gone.txt", null);
  const write = vi.fn(() => true);
  host.answer("write-file-content", write);
  // With no text loaded, a save must not write, as that would create the file.
  await file.save();
  expect(write).not.toHaveBeenCalled();
  host.answer("read-file-content", () => "old");
  await file.followDisk();
  expect([file.getState().stage, editor.text]).toEqual(["text", "old"]);
});

test("a file that is deleted while its text is being loaded isn't shown as if it were still there", async () => {
  const { file, host } = await open("/p/brief.txt", null);
  // The first read still returns the old text, but the file is reported as deleted before that
  // text arrives, and later reads find nothing. The text is shown, but with the notice.
  host.answer("read-file-content", () => {
    host.answer("read-file-content", () => null);
    file.noteDeletion();
    return "old";
  });
  await file.followDisk();
  await vi.waitFor(() =>
    expect(file.getState()).toMatchObject({ stage: "text", notice: { kind: "deleted" } }),
  );
});

// In the first row, `content` holds the unsaved text followed by the file's text that it began
// from. `baseLength` 8 is the length of "a\ntheirs", so the first 7 of the 15 characters are the
// unsaved text. The other rows have no base, so the times decide: 6 is after the file's 5 and
// gives no notice, while 4 is before it and does.
test.each([
  ["began from the file's text", { baseLength: 8, content: "a\nmine\na\ntheirs" }, undefined],
  ["was stored by an earlier version after the file's last change", { modifiedAt: 6 }, undefined],
  ["was stored by an earlier version before the file's last change", {}, "notMergeable"],
])("unsaved text that %s is shown", async (_when, left, notice) => {
  const { file } = await open("/p/left.txt", "a\ntheirs", { content: "a\nmine\n", modifiedAt: 4, ...left });
  expect([file.getState().notice?.kind, editor.text]).toEqual([notice, "a\nmine\n"]);
});

// Each word is a line. "type" sets the editor's text and "disk" the file's. In the first row, the
// disk loses "theirs" and the editor goes to "a mine b". When the line returns, it must come back
// above "mine", where it was. In the last row, the save makes "a mine b" the file's text, so the
// next change on disk replaces "mine" with "theirs".
test.each([
  ["below them", "type a theirs mine b, disk a b, disk a theirs b", "a theirs mine b"],
  ["above them", "type a mine theirs b, disk a b, disk a theirs b", "a mine theirs b"],
  [
    "and goes on",
    "type a theirs mine b, disk a b, type a mine b new, disk a theirs b",
    "a theirs mine b new",
  ],
  ["and changes it", "type a theirs mine b, disk a b, type a my b, disk a theirs b", "a theirs my b"],
  ["twice", "type a theirs mine b, disk a b, disk a theirs b, disk a b, disk a theirs b", "a theirs mine b"],
  [
    "and saves it without them",
    "type a theirs mine b, disk a b, save, type a mine b new, disk a theirs b",
    "a theirs b new",
  ],
])(
  "lines that leave the disk and come back keep their place if the user writes %s",
  async (_how, steps, text) => {
    const inLines = (words: string[]) => words.map((word) => `${word}\n`).join("");
    const { file, host } = await open("/p/order.txt", inLines(["a", "theirs", "b"]));
    host.answer("write-file-content", () => true);
    for (const step of steps.split(", ")) {
      const [kind, ...words] = step.split(" ");
      if (kind === "save") await file.save();
      else if (kind === "type") {
        editor.text = inLines(words);
        editor.noteTyping({});
      } else {
        host.answer("read-file-content", () => inLines(words));
        // Awaited, so that each change is merged before the next step begins.
        await file.followDisk();
      }
    }
    expect(editor.text).toBe(inLines(text.split(" ")));
  },
);

// The host answers as for any other file, so the path alone has to bring up the notice.
test("a chat's copy of an attached file can only be read", async () => {
  const { file } = await open("/p/.vantre/chats/chat-1/media/12345678-1234-Marks.csv");
  expect(file.getState().notice?.kind).toBe("attachedCopy");
});
