/*
 * Measures the terminal against the same work without the host: the echo of a key, a log of 50 MB,
 * and a minute of endless output. The echoes are timed first, without a window, then the flood and
 * the log in a real page. That page is closed before a bare emulator with as many rows repeats
 * both, so the two don't compete. Sizes are read from the processes' resident memory, before and
 * after each flood.
 */
import { execFileSync } from "node:child_process";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { spawn } from "@lydell/node-pty";
import { type Chromium, startChromium } from "../host/chromium/startChromium";
import { addPracticeModel } from "../tests/support/practiceModel";
import { connectClient, type SocketClient } from "../tests/support/socketClient";
import { makeFolder, startVantre } from "../tests/support/vantre";
import { openBarePage, railButton } from "./barePage";
import { type Figure, median, medianTime, timeOf } from "./figure";

const KEYS = 200;
/** As a quick typist's; keys that come closer together are gathered like a flood. */
const KEY_PAUSE_MS = 10;
/**
 * The phrase has 25 characters, so four make 100. Cut to 99 and with the line break, a line is
 * exactly 100 bytes, and 500,000 of them are 50 MB.
 */
const LINE = `${"some words of a long log ".repeat(4).slice(0, 99)}\n`;
const LINES = 500_000;
const RUNS = 3;
/**
 * The bare emulator is flooded for just as long, so the two growths can be compared.
 */
const FLOOD_MS = 60_000;

const rest = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Typing, a long output and an endless one, each beside the same without Vantre in between. */
export async function terminal(): Promise<Figure[]> {
  const [data, project] = await Promise.all([makeFolder(), makeFolder()]);
  const log = join(data.path, "long.log");
  await writeFile(log, LINE.repeat(LINES));
  // A plain shell with a prompt of its own gives the waits below a known text to look for.
  const [vantre, browser] = await Promise.all([
    startVantre(data.path, [project.path], { SHELL: "/bin/sh", PS1: "ready> " }),
    startChromium({ profileDir: join(data.path, "profile") }),
  ]);
  try {
    const client = await connectClient(vantre.address);
    await addPracticeModel(client);
    // One after the other, and before the page opens a terminal, so neither disturbs the other's
    // times.
    const [bareEcho, echo] = [await echoOfBareShell(), await echoThroughHost(client)];

    const page = await openBarePage(browser, vantre.address);
    const shows = (text: string) => page.shows(".xterm-rows", text);
    // Hands the text to the page's terminal interface instead of pressing keys. The id comes from
    // the element on screen, so the panel must be open first.
    const type = (text: string) =>
      page.call((data) => {
        const id = document.querySelector<HTMLElement>("[data-terminal-id]")?.dataset.terminalId;
        window.terminalAPI.write(Number(id), data);
      }, text);
    await page.shows(railButton("terminal"));
    await page.call((button) => document.querySelector<HTMLElement>(button)?.click(), railButton("terminal"));
    await shows("ready>");

    // The host has to stay first: the growths are taken apart by place further down, the first for
    // the host and the rest for the window's renderers.
    const processes = [vantre.process.pid as number, ...(await renderers(browser))];
    const before = processes.map(megabytesOf);
    await type("yes\r");
    // The typed command has a single y, so five in a row can only come from its output.
    await shows("yyyyy");
    await rest(FLOOD_MS);
    const [hostGrowth, ...windowGrowth] = processes.map((pid, place) => megabytesOf(pid) - before[place]);
    // By now the flood has pushed the old prompt out of view, so "ready>" is the one that follows
    // Ctrl+C.
    const stopped = await timeOf(() => type("\x03").then(() => shows("ready>")));
    // The shell works out the number, so the echoed command reads "end-$((1))" and doesn't match.
    // Only the output "end-1" does, and it comes after the whole log.
    const drawn = await medianTime(RUNS, (run) =>
      type(`cat ${log}; echo end-$((${run}))\r`).then(() => shows(`end-${run}`)),
    );
    // Read while the page is still open, to give the bare emulator the same height.
    const rows = await page.call((row) => document.querySelectorAll(row).length, ".xterm-rows > div");
    await page.close();
    // Its process takes a moment to end.
    await rest(2000);
    const { drawn: bareDrawn, growth: bareGrowth } = await feedStraight(browser, rows);
    const bareRead = await medianTime(RUNS, () => readBare(log));
    client.close();
    return [
      {
        what: `from a key to its echo (bare: ${bareEcho.toFixed(2)} ms)`,
        value: echo,
        limit: bareEcho + 3,
        unit: "ms",
      },
      {
        what: `cat of 50 MB (read bare: ${bareRead.toFixed(0)} ms; straight into the emulator: ${bareDrawn.toFixed(0)} ms)`,
        value: drawn,
        // Both go on side by side, so the slower one sets the pace.
        limit: 1.5 * Math.max(bareRead, bareDrawn),
        unit: "ms",
      },
      { what: "from Ctrl+C to the prompt, during yes", value: stopped, limit: 300, unit: "ms" },
      { what: "the host's growth in a minute of yes", value: hostGrowth, limit: 100, unit: "MB" },
      {
        what: `the window's growth in that minute (the emulator alone: ${bareGrowth.toFixed(0)} MB)`,
        value: Math.max(...windowGrowth),
        limit: bareGrowth + 50,
        unit: "MB",
      },
    ];
  } finally {
    // The browser and the host end before their folders are removed.
    await Promise.all([browser.end(), vantre.stop()]);
    await Promise.all([data.remove(), project.remove()]);
  }
}

/**
 * ps gives kilobytes, so 51200 becomes 50 MB. It throws if the process has ended.
 */
const megabytesOf = (pid: number) => Number(execFileSync("ps", ["-o", "rss=", "-p", String(pid)])) / 1024;

/**
 * A browser may have several renderers, and nothing here tells which one draws the page. All are
 * measured, and callers take the largest growth.
 */
async function renderers(browser: Chromium): Promise<number[]> {
  const { processInfo } = await browser.send("SystemInfo.getProcessInfo");
  return processInfo.filter(({ type }) => type === "renderer").map(({ id }) => id);
}

/**
 * Types one key at a time and waits for its echo before the next. Any output counts as the echo,
 * so the shell must be quiet otherwise. The key is never followed by Enter, so no command runs.
 */
async function medianEcho(
  write: (key: string) => void,
  listen: (heard: () => void) => void,
): Promise<number> {
  // There is one listener for all keys, and this function is swapped for each. Output before the
  // first key, such as the prompt, meets the empty one.
  let echoed = () => {};
  listen(() => echoed());
  // Lets the prompt pass, which would otherwise count as the first echo.
  await rest(300);
  const times: number[] = [];
  for (let key = 0; key < KEYS; key++) {
    const press = (resolve: () => void) => {
      // Set before the key is written, so even an immediate echo finds it.
      echoed = resolve;
      write("x");
    };
    times.push(await timeOf(() => new Promise<void>(press)));
    await rest(KEY_PAUSE_MS);
  }
  return median(times);
}

/**
 * The shell is killed whether or not the timing succeeds.
 */
function echoOfBareShell(): Promise<number> {
  const pty = spawn("/bin/sh", [], {});
  return medianEcho((key) => pty.write(key), pty.onData).finally(() => pty.kill());
}

function readBare(file: string): Promise<void> {
  const pty = spawn("/bin/cat", [file], {});
  // Without a listener nothing is read.
  pty.onData(() => {});
  // Resolves when cat exits, so starting the process is part of the time.
  return new Promise((resolve) => pty.onExit(() => resolve()));
}

/**
 * Hears the output of any terminal this client is told of, without looking at the id, so no other
 * may be producing output meanwhile.
 */
async function echoThroughHost(client: SocketClient): Promise<number> {
  const id = await client.request("terminal:create", "/bin/sh", [], {});
  return medianEcho(
    (data) => client.send("terminal:write", { id, data }),
    (heard) => client.on("terminal:data", heard),
  );
}

/**
 * Exists only in the page, where openBareEmulator puts it. The functions that use it are sent
 * there and run there.
 */
declare const emulator: import("@xterm/xterm").Terminal;

/** An emulator of the same size in an empty page. */
async function openBareEmulator(browser: Chromium, rows: number) {
  const page = await openBarePage(browser, "about:blank");
  const [script, css] = await Promise.all(
    ["lib/xterm.js", "css/xterm.css"].map((file) => readFile(`node_modules/@xterm/xterm/${file}`, "utf8")),
  );
  // The closing 0 makes the result a plain number, whatever the script itself would evaluate to.
  await page.run(`${script}; 0`);
  // Runs in the page and can't see the variables around it, so the rows and the styles come in as
  // an argument.
  const open = (given: { rows: number; css: string }) => {
    document.body.innerHTML = `<style>${given.css}</style>`;
    const { Terminal } = globalThis as unknown as typeof import("@xterm/xterm");
    Object.assign(globalThis, {
      emulator: new Terminal({ cols: 140, rows: given.rows, scrollback: 10_000 }),
    });
    emulator.open(document.body);
  };
  await page.call(open, { rows, css });
  return page;
}

/** Fed as fast as it takes the text: its growth in a flood, then its time for the long output. */
async function feedStraight(browser: Chromium, rows: number) {
  const page = await openBareEmulator(browser, rows);
  const flood = async (ms: number) => {
    // No terminal device turns a line break into "\r\n" here, so the text has to bring the "\r"
    // itself; without it each line would start below the end of the last.
    const piece = "y\r\n".repeat(20_000);
    // The next piece waits until the emulator has worked through this one, so no backlog builds up
    // and counts as growth.
    for (const end = Date.now() + ms; Date.now() < end; )
      await new Promise<void>((drawn) => emulator.write(piece, drawn));
  };
  const draw = async (given: { line: string; lines: number }) => {
    const piece = given.line.replace("\n", "\r\n").repeat(500);
    // Half at a time: it refuses a backlog of 50 MB.
    for (const _half of [1, 2]) {
      // A half is 250,000 lines, or 500 pieces of 500 lines. Writes are handled in order, so the
      // callback of the empty one comes after all of them.
      for (let written = 0; written < given.lines / 2; written += 500) emulator.write(piece);
      await new Promise<void>((drawn) => emulator.write("", drawn));
    }
  };
  const processes = await renderers(browser);
  const before = processes.map(megabytesOf);
  await page.call(flood, FLOOD_MS);
  // Growth is worked out before the drawing starts, as properties are evaluated in order. The
  // other way round, it would include the long log.
  return {
    growth: Math.max(...processes.map((pid, place) => megabytesOf(pid) - before[place])),
    drawn: await medianTime(RUNS, () => page.call(draw, { line: LINE, lines: LINES })),
  };
}
