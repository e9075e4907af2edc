// @vitest-environment happy-dom
import { Terminal } from "@xterm/xterm";
import { beforeEach, expect, test, vi } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { takeClipboardKeys } from "./clipboardKeys";
import { createCommandBlockTracker } from "./commandBlocks";
import { createCommandQueue } from "./commandQueue";
import { changeFolder } from "./openTerminals";
import { terminalForm } from "./terminalForms";
import { receiveOutput, showOutputOn } from "./terminalOutput";
import { useTerminalStore } from "./terminalStore";

let host: ReturnType<typeof createFakeTransport>;
// Each test gets its own host and bridge. The terminal store and the outputs live on between the
// tests, so these must use different ids and project paths.
beforeEach(() => {
  host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
});

/**
 * With the prompt, this makes 41 characters, which fill three rows of 20 columns. Enter is then
 * noted on the third row, and the block must still start at the first.
 */
const LONG = "a command that is wider than the screen";

// Each step holds what the user types and what is printed afterwards. `undefined` means that there
// is no block to copy. In the last case the block has 751 lines, the command and 750 of output, of
// which the last 500 are returned.
test.each<[string, [typed: string, printed: string][], string | undefined]>([
  [
    "the latest command",
    [
      ["a\r", "a\r\n1\r\n$ "],
      ["b\r", "b\r\n2\r\n\r\n$ "],
    ],
    "$ b\n2",
  ],
  [
    "nothing for an empty or a cancelled line",
    [
      ["\r", "\r\n$ "],
      ["a\x03", "a^C\r\n$ "],
      ["\r", "\r\n$ "],
    ],
    undefined,
  ],
  [
    "a command that printed nothing together with the next",
    [
      ["a\r", "a\r\n$ "],
      ["b\r", "b\r\n2\r\n$ "],
    ],
    "$ a\n$ b\n2",
  ],
  [
    "a wrapped line in one piece",
    [
      [LONG, LONG],
      ["\r", "\r\n1\r\n$ "],
    ],
    `$ ${LONG}\n1`,
  ],
  [
    "what a command has printed after it cleared the screen",
    [
      ["a\r", "a\r\n1\r\n$ "],
      ["clear; b\r", "clear; b\r\n\x1b[H\x1b[2J\x1b[3J2\r\n$ "],
    ],
    "2",
  ],
  ["nothing of a cleared screen", [["clear\r", "clear\r\n\x1b[H\x1b[2J\x1b[3J$ "]], undefined],
  ["the end of a long output", [["a\r", `a\r\n${"1\r\n".repeat(750)}$ `]], "1\n".repeat(500).trim()],
])("copies %s", async (_what, steps, text) => {
  const emulator = new Terminal({ cols: 20, rows: 5 });
  const tracker = createCommandBlockTracker(emulator);
  // The added first step types nothing and prints the prompt. Input is noted before its output is
  // written, because the tracker marks the row where the cursor is at that moment.
  for (const [typed, printed] of [["", "$ "], ...steps]) {
    tracker.noteInput(typed);
    // The emulator processes text asynchronously. Without waiting, the next input would be marked
    // on an outdated row.
    await new Promise<void>((drawn) => emulator.write(printed, drawn));
  }
  expect(tracker.readLatestBlock()?.text).toBe(text);
});

test("copies the latest command after a reload too", async () => {
  const emulator = new Terminal({ cols: 20, rows: 5 });
  const tracker = createCommandBlockTracker(emulator);
  // No input is noted here, so there are no markers, and the tracker must find the command by
  // comparing prompts.
  const read = async (text: string) => {
    await new Promise<void>((drawn) => emulator.write(text, drawn));
    tracker.noteReplay();
    return tracker.readLatestBlock()?.text;
  };
  expect(await read("$ ")).toBeUndefined();
  // The cursor ends on row 5. Row 4 has a prompt without text and is passed over, so the search
  // stops at row 2 with `$ b`. The bare prompt in row 4 is then dropped from the end of the block.
  expect(await read("a\r\n1\r\n$ b\r\n2\r\n$ \r\n$ ")).toBe("$ b\n2");
});

// The shell is recognised by the last part of its path, in any case of letters. A quote is written
// as `'\''` for POSIX shells and doubled for PowerShell, while cmd needs `/d` to change the drive
// too.
test.each([
  ["/bin/zsh", "/it's", "cd '/it'\\''s'"],
  ["C:\\System32\\PowerShell.exe", "C:\\it's", "cd 'C:\\it''s'"],
  ["C:\\System32\\cmd.exe", "D:\\a b", 'cd /d "D:\\a b"'],
])("brings %s to %s", (shell, folder, command) => {
  expect(changeFolder(shell, folder)).toBe(command);
});

test("runs a block's commands in order, and none after a refused one", async () => {
  host.answer("terminal:check-safety", (command: string) => ({ safe: command !== "bad" }));
  const written: string[] = [];
  window.addEventListener("vantre-terminal-write", (event) =>
    written.push((event as CustomEvent).detail.cmd),
  );
  const enqueue = createCommandQueue();
  // An empty list means that nothing has to run first. `undefined` would drop the commands.
  const prepare = async () => [];
  const run: string[] = [];
  const ask = (cmd: string) => enqueue({ cmd, onRun: () => run.push(cmd) }, prepare);
  // These four calls happen in one turn, so they form one block. "bad" is refused, which also
  // drops the command after it.
  for (const command of ["one", "two", "bad", "dropped"]) ask(command);
  // Lets the microtask run that closes the block. Otherwise "next block" would join the first
  // block and be dropped with it.
  await Promise.resolve();
  ask("next block");
  await vi.waitFor(() => expect(written).toEqual(["one\ntwo", "next block"]));
  expect(run).toEqual(["one", "two", "next block"]);
});

test("doesn't hold a program for a page that is hidden, and draws its output later in order", () => {
  const ack = vi.spyOn(window.terminalAPI, "ack");
  const hidden = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  const given: [string, () => void][] = [];
  // This screen only collects the callbacks, so nothing counts as drawn until the test calls one.
  showOutputOn(99, { write: (text, drawn) => given.push([text, drawn]), replay() {}, dispose() {} });
  const flood = "x".repeat(100_000);
  // The first chunk is written at once, because nothing is undrawn yet. It leaves a backlog of
  // 100,000 characters, more than the 32,768 allowed while hidden, so "a" has to wait.
  for (const chunk of [flood, "a"]) receiveOutput(99, chunk);
  hidden.mockRestore();
  // The page is visible again, but "b" must queue behind "a" to keep the order. All three chunks
  // are acknowledged without having been drawn.
  receiveOutput(99, "b");
  expect(ack).toHaveBeenCalledTimes(3);
  // Drawing the first chunk brings the backlog to 0, which releases the waiting text as one piece.
  given[0][1]();
  expect(given.map(([text]) => text)).toEqual([flood, "ab"]);
});

test("keeps each project's terminals apart, also one that starts during a switch", async () => {
  let lastId = 0;
  host.answer("terminal:create", () => ++lastId);
  host.answer("terminal:close-missing-projects", () => []);
  host.answer("store:set", () => {});
  const { setProject, createWithProfile, dispose } = useTerminalStore.getState();
  const shown = () => useTerminalStore.getState().activeId;
  setProject("/a");
  await createWithProfile(undefined, "/a");
  // Not awaited, so the project changes while the host is still starting terminal 2. It must be
  // filed under "/a" and not become active in "/b".
  const late = createWithProfile(undefined, "/a");
  setProject("/b");
  await late;
  expect(shown()).toBeNull();
  // The trailing slash still means the same project. Terminal 2 is shown because it was remembered
  // when it started late.
  setProject("/a/");
  expect(shown()).toBe(2);
  dispose(2);
  // Refused, since terminal 1 is the project's last one.
  dispose(1);
  expect(shown()).toBe(1);
});

test("stays with the other half of a split when one half ends", async () => {
  let lastId = 10;
  host.answer("terminal:create", () => ++lastId);
  host.answer("terminal:close-missing-projects", () => []);
  host.answer("store:set", () => {});
  const { setProject, createWithProfile, splitWithProfile, dispose } = useTerminalStore.getState();
  setProject("/split");
  await createWithProfile(undefined, "/split");
  // The ids are 11 and 12, and the split adds 13 beside 12. When 13 closes, simply taking the
  // project's first terminal would give 11, so this shows that the other half has priority.
  const left = await createWithProfile(undefined, "/split");
  dispose(await splitWithProfile(undefined, "/split"));
  expect(useTerminalStore.getState().activeId).toBe(left);
});

test("takes the form of its platform", () => {
  const meta = { id: 1, shell: "C:\\Win\\cmd.exe", createdAt: 0 };
  // The build number is the last part of the version, here 22631. Without a profile, the Windows
  // label is the file name of the shell.
  const [windows, mac] = [terminalForm("win32", "10.0.22631"), terminalForm("darwin")];
  expect(windows.options.windowsPty).toEqual({ backend: "conpty", buildNumber: 22631 });
  expect([windows.label(meta), mac.options.windowsPty]).toEqual(["cmd.exe", undefined]);
});

test.each([
  ["win32", "copies what is selected, and then stops the program", ["copied word", "typed \x03"]],
  ["linux", "stops the program", ["typed \x03", "typed \x03"]],
])("on %s, Ctrl+C %s", async (platform, _what, expected) => {
  const done: string[] = [];
  vi.spyOn(window.hostAPI.clipboard, "writeText").mockImplementation(async (text) => {
    done.push(`copied ${text}`);
  });
  const terminal = new Terminal();
  takeClipboardKeys(terminal, terminalForm(platform).copiesWithCtrlC);
  terminal.onData((data) => done.push(`typed ${data}`));
  terminal.open(document.body);
  await new Promise<void>((drawn) => terminal.write("a word", drawn));
  // Selects four characters from column 2, which is "word".
  terminal.select(2, 0, 4);
  // On Windows the first press copies and clears the selection, so the second finds none and
  // reaches the program. On Linux both presses reach it. Releasing the key adds nothing in either
  // case.
  for (const type of ["keydown", "keyup", "keydown", "keyup"])
    terminal.textarea?.dispatchEvent(new KeyboardEvent(type, { key: "c", keyCode: 67, ctrlKey: true }));
  terminal.dispose();
  expect(done).toEqual(expected);
});
