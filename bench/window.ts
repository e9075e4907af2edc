/*
 * Measures the host from outside with real browsers, in two parts that run one after the other on
 * the same data folder. The first starts host and browser anew for each run and times both steps
 * from one beginning. The second keeps one host running, reads its memory after a rest, then times
 * small and large answers over the page's bridge. A bare WebSocket server in this process answers
 * the same kinds of question, and twice its times become the limits, so these follow the speed of
 * the machine.
 */
import { execFileSync } from "node:child_process";
import { WebSocketServer } from "ws";
import { launchUsersBrowser, makeFolder, openWindow, startVantre } from "../tests/support/vantre";
import { type Figure, median } from "./figure";

const STARTS = 5;
const BATCHES = 30;
const REST_MS = 5000;
const LARGE_BYTES = 10_000_000;

/** How soon the program is there, what it takes while idle, and what a window's question to it costs. */
export async function window(): Promise<Figure[]> {
  const folder = await makeFolder();
  try {
    // The array is filled in order, so the last host of `start` has stopped before `talk` starts
    // its own on the same folder.
    return [...(await start(folder.path)), ...(await talk(folder.path))];
  } finally {
    await folder.remove();
  }
}

async function start(dataDir: string): Promise<Figure[]> {
  const toReady: number[] = [];
  const toWindow: number[] = [];
  for (let run = 0; run < STARTS; run++) {
    // Both times count from here, so the time to a window includes the time to Ready and the
    // launch of the browser.
    const begin = performance.now();
    const vantre = await startVantre(dataDir);
    toReady.push(performance.now() - begin);
    const browser = await launchUsersBrowser();
    const page = await openWindow(browser, vantre.address);
    await page.locator("#root > *").first().waitFor();
    // An element under the root shows only that the page has drawn; this call also needs an answer
    // from the host.
    await page.evaluate(() => globalThis.window.hostAPI.isFirstWindow());
    toWindow.push(performance.now() - begin);
    await browser.close();
    await vantre.stop();
  }
  return [
    { what: "from the start to Ready", value: median(toReady), limit: 300, unit: "ms" },
    { what: "from the start to a window that answers", value: median(toWindow), limit: 1500, unit: "ms" },
  ];
}

async function talk(dataDir: string): Promise<Figure[]> {
  const [vantre, browser] = await Promise.all([startVantre(dataDir), launchUsersBrowser()]);
  const echo = new WebSocketServer({ port: 0, host: "127.0.0.1" });
  const largeAnswer = Buffer.alloc(LARGE_BYTES, "x");
  // The kind of message picks the answer: bytes come back as they are, for `askEcho`, and text
  // brings the 10 MB, for `readBareLarge`.
  echo.on("connection", (socket) =>
    socket.on("message", (data, isBytes) => socket.send(isBytes ? data : largeAnswer)),
  );
  try {
    const page = await openWindow(browser, vantre.address);
    await new Promise((resolve) => setTimeout(resolve, REST_MS));
    // `ps` gives kilobytes, so 81,920 becomes 80. This is read before the questions, or the large
    // value stored by `readLarge` could count as memory at rest.
    const memory = Number(execFileSync("ps", ["-o", "rss=", "-p", String(vantre.process.pid)])) / 1024;
    const question = median(await page.evaluate(askHost, BATCHES));
    const { port } = echo.address() as { port: number };
    const barePage = await browser.newPage();
    const bare = median(await barePage.evaluate(askEcho, [port, BATCHES] as const));
    const bareLarge = median(await barePage.evaluate(readBareLarge, port));
    const large = median(await page.evaluate(readLarge, LARGE_BYTES));
    return [
      {
        what: "a question and its answer, beside twice a bare WebSocket",
        value: question,
        limit: 2 * bare,
        unit: "ms",
      },
      {
        what: "an answer of 10 MB, beside twice a bare WebSocket",
        value: large,
        limit: 2 * bareLarge,
        unit: "ms",
      },
      { what: "the host's memory at rest", value: memory, limit: 90, unit: "MB" },
    ];
  } finally {
    // `askEcho` leaves its socket open; it ends with the browser, closed next.
    echo.close();
    await browser.close();
    await vantre.stop();
  }
}

/** Runs in the page, whose clock is too coarse for one question: each time is that of a hundred. */
async function askHost(batches: number): Promise<number[]> {
  const times: number[] = [];
  for (let batch = 0; batch < batches; batch++) {
    const begin = performance.now();
    for (let question = 0; question < 100; question++) await globalThis.window.hostAPI.isFirstWindow();
    // The questions go one after another, so a batch of 25 ms means 0.25 ms for each.
    times.push((performance.now() - begin) / 100);
  }
  return times;
}

/** What no bridge could be faster than. */
async function askEcho([port, batches]: readonly [number, number]): Promise<number[]> {
  const socket = new WebSocket(`ws://127.0.0.1:${port}`);
  await new Promise((resolve) => socket.addEventListener("open", resolve));
  const times: number[] = [];
  for (let batch = 0; batch < batches; batch++) {
    const begin = performance.now();
    for (let question = 0; question < 100; question++)
      await new Promise((resolve) => {
        // Set before sending, and replaced for each question. Only one is under way at a time, so
        // the next message is its answer.
        socket.onmessage = resolve;
        socket.send(new Uint8Array(60));
      });
    times.push((performance.now() - begin) / 100);
  }
  return times;
}

async function readLarge(length: number): Promise<number[]> {
  const { storeAPI } = globalThis.window;
  // One "x" is one byte in UTF-8, so this matches the size of the echo server's answer. It is
  // stored once, outside the timing; only the reads count.
  await storeAPI.set("bench", "x".repeat(length));
  const times: number[] = [];
  for (let read = 0; read < 9; read++) {
    const begin = performance.now();
    await storeAPI.get("bench");
    times.push(performance.now() - begin);
  }
  await storeAPI.delete("bench");
  return times;
}

async function readBareLarge(port: number): Promise<number[]> {
  const socket = new WebSocket(`ws://127.0.0.1:${port}`);
  // The bytes then arrive as a buffer in memory instead of a Blob, which would still have to be
  // read.
  socket.binaryType = "arraybuffer";
  await new Promise((resolve) => socket.addEventListener("open", resolve));
  const times: number[] = [];
  for (let read = 0; read < 9; read++) {
    const begin = performance.now();
    await new Promise((resolve) => {
      socket.onmessage = resolve;
      socket.send("large");
    });
    times.push(performance.now() - begin);
  }
  socket.close();
  return times;
}
