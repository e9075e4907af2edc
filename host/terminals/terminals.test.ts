/*
 * Checks the terminal code at two levels. Shell detection, the output flow and the reading of
 * prompts get made-up input, with fake timers where time matters. The other tests start real
 * shells through `Terminals`, so they poll until a prompt or state appears, and close the
 * terminals when they finish. In those, `page` stands for one loaded window, and its `windowId` is
 * what gives it access to the terminal.
 */
import { closeSync, fstatSync, openSync } from "node:fs";
import { join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { makeFolder } from "../../tests/support/vantre";
import { userEnvironment } from "../system/userEnvironment";
import { Windows } from "../windows/windows";
import { OutputFlow } from "./OutputFlow";
import { detectProfiles } from "./profiles";
import { isShellIn, readShell } from "./readShell";
import { Terminals } from "./Terminals";

// Each row holds the platform, its environment, the programs that exist, and the expected paths
// with their arguments. In the first row, /usr/bin/zsh and /bin/zsh lead to the same program, so
// only the user's own path is kept.
it.each([
  ["linux", { SHELL: "/usr/bin/zsh" }, ["/bin/sh", "/bin/zsh", "/usr/bin/zsh"], ["/usr/bin/zsh", "/bin/sh"]],
  ["linux", { SHELL: "/gone" }, ["/bin/sh"], ["/bin/sh"]],
  ["darwin", {}, ["/bin/zsh"], ["/bin/zsh -l"]],
  [
    "win32",
    { ComSpec: "C:\\Win\\cmd.exe", LOCALAPPDATA: "C:\\ann" },
    ["C:\\Win\\powershell.exe", "C:\\Win\\cmd.exe", "C:\\ann\\Programs\\Git\\bin\\bash.exe"],
    ["C:\\Win\\powershell.exe", "C:\\Win\\cmd.exe", "C:\\ann\\Programs\\Git\\bin\\bash.exe --login -i"],
  ],
])("finds each shell once on %s, the user's own first", async (platform, env, programs, expected) => {
  const profiles = await detectProfiles({
    platform,
    env,
    // Windows candidates can be bare names, so "powershell.exe" finds "C:\\Win\\powershell.exe",
    // while "pwsh.exe" finds nothing and is left out.
    find: (name) => programs.find((path) => path === name || path.endsWith(`\\${name}`)) ?? null,
    // Acts as if /usr/bin were linked to /bin.
    real: async (path) => path.replace("/usr", ""),
    // The line "# shells" is dropped because it isn't an absolute path, and /bin/missing because
    // `find` doesn't know it.
    listedShells: async () => "# shells\n/bin/sh\n/bin/zsh\n/bin/missing\n",
  });
  expect(profiles.map(({ path, args = [] }) => [path, ...args].join(" "))).toEqual(expected);
});

it("gives a shell nothing of ours or of npm's", () => {
  const env = {
    HOME: "/h",
    VANTRE_X: "1",
    npm_lifecycle_event: "start",
    PATH: "/app/node_modules/.bin:/bin",
  };
  for (const EDITOR of ["vi", "C:\\WINDOWS\\notepad.exe"])
    expect(userEnvironment({ ...env, EDITOR })).toEqual({ HOME: "/h", PATH: "/bin" });
});

it("gives a new page the modes that a program switched on long ago, and that still hold", () => {
  const flow = new OutputFlow({ pause() {}, resume() {} });
  // The first sequence is split between two chunks. Its start is still counted from the first one:
  // 5 characters printed, minus 5 carried over, plus index 0, gives 0.
  for (const chunk of ["\x1b[?10", "49h\x1b[?1;1000;2004h", "\x1b[?1000l"]) flow.take(chunk);
  // The output is still complete, so no mode was switched on before it begins, and nothing is put
  // in front.
  expect(flow.sendTo()).toBe("\x1b[?1049h\x1b[?1;1000;2004h\x1b[?1000l");
  // This pushes the sequences out of the output that is kept, so from here on they have to come
  // from the remembered modes.
  flow.take("x".repeat(300_000));
  flow.take("\x1b[?2004l");
  expect(flow.sendTo().split("x")[0]).toBe("\x1b[?1049h\x1b[?1h");
});

it("forgets the modes of a program that has left them on when the terminal is reset", () => {
  const flow = new OutputFlow({ pause() {}, resume() {} });
  // The reset is split too. It clears 1049 and 1000, but 2004 comes after it in the same chunk and
  // has to stay on.
  for (const chunk of ["\x1b[?1049;1000h", "\x1b", "c\x1b[?2004h$ "]) flow.take(chunk);
  expect(["1049", "1000", "2004"].filter((mode) => flow.modes.isOn(mode))).toEqual(["2004"]);
});

it("holds a program while its page is behind, and never without a page", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let isPaused = false;
  const flow = new OutputFlow({ pause: () => (isPaused = true), resume: () => (isPaused = false) });
  const sent: string[] = [];
  const flood = `${"x".repeat(99)}\n`.repeat(3000);
  flow.sendTo((data) => sent.push(data));
  for (const chunk of ["a", "b", "c"]) flow.take(chunk);
  // The first chunk goes out at once. The next two wait for the timer and are sent as one.
  expect(sent).toEqual(["a"]);
  vi.runAllTimers();
  expect(sent).toEqual(["a", "bc"]);
  flow.take(flood);
  // Of 300,003 characters, 200,003 are still unacknowledged, which is too many to go on. The next
  // call brings this down to 150,003, and the program resumes.
  flow.acknowledge(100_000);
  expect(isPaused).toBe(true);
  flow.acknowledge(50_000);
  expect(isPaused).toBe(false);

  flow.take(flood);
  // Now no page is left to acknowledge anything, so a program that was paused here would hang for
  // good.
  flow.sendTo();
  for (const chunk of [flood, flood, "$ "]) flow.take(chunk);
  expect(isPaused).toBe(false);
  const kept = flow.sendTo(() => {});
  // 262,100 characters are 2,621 whole lines of 100, so the kept output begins at the start of a
  // line.
  expect(kept).toBe(`${flood.slice(-262_100)}$ `);
});

it("lets a program run further ahead of a page that draws fast, but not once it draws slowly", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let isPaused = false;
  const flow = new OutputFlow({ pause: () => (isPaused = true), resume: () => (isPaused = false) });
  flow.sendTo(() => {});
  const pausesAfterDrawing = (ms: number) => {
    vi.advanceTimersByTime(ms);
    flow.acknowledge(1_000_000);
    flow.take("x".repeat(500_000));
    return isPaused;
  };
  // The rounds share one flow, so their order matters. The second acknowledges the 500,000
  // characters of the first after 100 ms, which counts as fast. The third takes 1000 ms for as
  // many, and the program is paused again.
  expect([1000, 100, 1000].map(pausesAfterDrawing)).toEqual([true, false, true]);
});

it("writes nothing of a long paste into a file that is opened after the terminal was closed", async () => {
  const terminals = new Terminals(new Windows());
  const page = { pageId: "p", windowId: "w" };
  const folder = await makeFolder();
  onTestFinished(folder.remove);
  const id = await terminals.create(page, "sleep", ["99"], { cwd: "/" });
  // `sleep` never reads its 350,000 characters, so most of them are still waiting in
  // `createTyping` when the terminal closes.
  terminals.write(page, id, "pasted\r".repeat(50_000));
  await terminals.close();
  // A new file gets the number that the terminal had.
  const files = Array.from({ length: 9 }, (_, n) => openSync(join(folder.path, `${n}`), "w"));
  // Typing is tried again every 5 ms, so this leaves time for a leftover attempt to do its damage.
  await new Promise((resolve) => setTimeout(resolve, 100));
  const sizes = files.map((file) => fstatSync(file).size);
  for (const file of files) closeSync(file);
  expect(Math.max(...sizes)).toBe(0);
});

it("takes no shell for waiting while half a command stands at its prompt", async () => {
  const terminals = new Terminals(new Windows());
  onTestFinished(() => terminals.close());
  const page = { pageId: "p", windowId: "w" };
  const id = await terminals.create(page, "sh", [], { cwd: "/", env: { PS1: "> " } });
  // Asks right after typing, before the shell can answer, so the result depends on what `write`
  // has just noted.
  const readerAfter = (typed: string) => {
    terminals.write(page, id, typed);
    return terminals.readerOf(page, id);
  };
  await expect.poll(() => terminals.list(page)[0].output).toContain("> ");
  expect(await terminals.readerOf(page, id)).toBe("newShell");
  expect(await readerAfter("echo a")).toBe("program");
  // Ctrl+U empties the line. Enter hasn't been pressed yet, so the shell still counts as new.
  expect(await readerAfter("\x15")).toBe("newShell");
  await readerAfter("true\r");
  await expect.poll(() => terminals.readerOf(page, id)).toBe("shell");
  expect(await readerAfter("rm ")).toBe("program");
});

it("takes no shell for waiting that is outside its project's folder", async () => {
  const terminals = new Terminals(new Windows());
  onTestFinished(() => terminals.close());
  const page = { pageId: "p", windowId: "w" };
  const open = (cwd: string) =>
    terminals.create(page, "sh", [], { cwd, env: { PS1: "> " } }, { id: "usr", folder: "/usr" });
  const id = await open("/usr");
  await expect.poll(() => terminals.list(page)[0].output).toContain("> ");
  expect(await terminals.readerOf(page, id)).toBe("newShell");
  for (const [line, reader] of [
    ["cd /", "elsewhere"],
    ["cd /usr", "shell"],
  ]) {
    terminals.write(page, id, `${line}\r`);
    // The shell needs a moment to run `cd`, and until then the answer can be a different one.
    await expect.poll(() => terminals.readerOf(page, id)).toBe(reader);
  }
  // Nothing was typed into this shell, so the folder it was started in is compared with the
  // project's.
  expect(await terminals.readerOf(page, await open("/"))).toBe("elsewhere");
});

it.runIf(process.platform === "win32").each([
  ["\x1b[32mPS C:\\work> \x1b[?25h", true],
  ["C:\\work>dir\r\nC:\\work\\docs>", false],
  ["$ ", false],
])("reads from the prompt %j whether a shell on Windows is in C:\\work", async (output, isIn) => {
  // Only the end of the output counts, after colours and trailing blanks are removed. In the
  // second row, the earlier "C:\\work>" therefore doesn't help. The process id isn't used on
  // Windows.
  expect(await isShellIn("C:\\work", 0, output)).toBe(isIn);
});

it.runIf(process.platform === "win32").each([
  ["\x1b[32mann@pc \x1b[35mMINGW64 \x1b[33m~/work\x1b[36m (main)\x1b[0m\r\n$ ", true],
  ["ann@pc MINGW64 ~/work (main)\r\n$ ssh server\r\nann@server:~$ ", false],
])("reads from the output %j whether Git's bash waits for a command", async (output, isWaiting) => {
  // In the second row, another "$" stands between "MINGW64" and the end, so the prompt isn't taken
  // for that of Git's bash, and the children of the process are counted instead.
  expect((await readShell(0, output)).hasKeys).toBe(isWaiting);
});

it.runIf(process.platform === "linux")(
  "takes no shell for waiting that hasn't read the user's last line yet",
  async () => {
    const terminals = new Terminals(new Windows());
    onTestFinished(() => terminals.close());
    const page = { pageId: "p", windowId: "w" };
    // Keeps the user's own readline settings out, since they could switch off bracketed paste,
    // which this test needs.
    const env = { INPUTRC: "/dev/null", PS1: "> " };
    const id = await terminals.create(page, "bash", ["--norc"], { cwd: "/", env });
    await expect.poll(() => terminals.list(page)[0].output).toMatch(/> $/);
    terminals.write(page, id, "cat\r");
    // No output can arrive between these two calls. Bracketed paste is therefore still on, and
    // only the unchanged output length shows that bash hasn't read the line.
    expect(await terminals.readerOf(page, id)).toBe("program");
  },
);

it("counts a command in the background of its shell, but nothing that the shell came with", async () => {
  const terminals = new Terminals(new Windows());
  onTestFinished(() => terminals.close());
  const page = { pageId: "p", windowId: "w" };
  // `exec` keeps the process id, so the interactive shell takes over `sleep 99` as a child that it
  // never started itself.
  const id = await terminals.create(page, "sh", ["-c", "sleep 99 & exec sh -i"], { cwd: "/" });
  const type = (line: string) => terminals.write(page, id, `${line}\r`);
  await expect.poll(() => terminals.list(page)[0].output).toMatch(/[#$] $/);
  expect(await terminals.countBusy()).toBe(0);
  // The first Enter records the children that exist by then. `sleep 99` is among them, so later
  // counts leave it out.
  type("true");
  await expect.poll(() => terminals.readerOf(page, id)).toBe("shell");
  expect(await terminals.countBusy()).toBe(0);
  type("sleep 98 &");
  await expect.poll(() => terminals.countBusy()).toBe(1);
  // A background job makes the terminal busy, but the shell still gets the keys.
  expect(await terminals.readerOf(page, id)).toBe("shell");
  // A shell's child ignores SIGTERM until it has become the command.
  type("kill -9 %1");
  await expect.poll(() => terminals.countBusy()).toBe(0);
});

// If `LC_ALL` is "C", it has to be replaced itself, because it takes precedence over `LC_CTYPE`.
it.runIf(process.platform === "linux").each([{ LC_ALL: "" }, { LC_ALL: "C" }])(
  "shows a typed letter beyond ASCII as itself on a system without a language, %o",
  async (locale) => {
    const terminals = new Terminals(new Windows());
    onTestFinished(() => terminals.close());
    const page = { pageId: "p", windowId: "w" };
    const env = { INPUTRC: "/dev/null", LANG: "", LC_CTYPE: "", ...locale, PS1: "> " };
    const id = await terminals.create(page, "bash", ["--norc"], { cwd: "/", env });
    const output = () => terminals.list(page)[0].output;
    await expect.poll(output).toMatch(/> $/);
    terminals.write(page, id, "Grüße");
    await expect.poll(output).toMatch(/> Grüße$/);
  },
);
