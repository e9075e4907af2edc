// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { KeptText, type TextInPieces } from "./KeptText";

let parts: Buffer[];
let isAway: boolean;
let text: string | null;
let told: boolean[];
const read = (): TextInPieces | null => (text === null ? null : { pieces: [text], modifiedAt: 1 });
const inBrowser = () => JSON.stringify({ ...localStorage });

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  [parts, isAway, text, told] = [[], false, null, []];
  const invoke = async (channel: string, _project: string, _path: string, ...rest: unknown[]) => {
    if (isAway) throw new Error("gone");
    // A "keep" call has the text, or null to forget it, as its first extra argument. A "part" call
    // has the version there and the text second.
    const kept = rest[0] as { content: string } | null;
    parts.push(
      Buffer.from(channel === "unsaved-text:keep" ? (kept?.content ?? "nothing") : (rest[1] as string)),
    );
  };
  Object.assign(window, { hostAPI: { ipc: { invoke } } });
});
afterEach(() => {
  vi.useRealTimers();
});

const open = () => new KeptText("/p", "/p/a", { read, tell: (isKept) => told.push(isKept) });
const write = (kept: KeptText, words: string) => {
  text = words;
  kept.noteChange();
};

it("gives the host the text once a second, in parts that end between characters", async () => {
  const kept = open();
  // The first emoji takes up positions 99,999 and 100,000, so a plain cut at 100,000 would split
  // it. The parts have 99,999, 100,001 and 50,003 characters instead.
  const content = `${"a".repeat(99_999)}😀${"b".repeat(150_000)}😀`;
  write(kept, "a");
  write(kept, content);
  expect(parts).toEqual([]);
  await vi.advanceTimersByTimeAsync(1000);
  // Each part was turned into bytes by itself, so half a character at a cut would come out damaged
  // here.
  expect(Buffer.concat(parts).toString()).toBe(content);
  expect(parts.length).toBeGreaterThan(2);
  await vi.advanceTimersByTimeAsync(9000);
  expect(told).toEqual([true]);
});

it("has the browser keep what the host can't, once, until the host can", async () => {
  const kept = open();
  isAway = true;
  write(kept, "one");
  await vi.advanceTimersByTimeAsync(1000);
  expect(inBrowser()).toContain("one");
  // Another page has taken it up.
  localStorage.clear();
  // The retries in this time fail too, but a text that was already saved in the browser isn't
  // written again.
  await vi.advanceTimersByTimeAsync(3000);
  kept.flush();
  expect(inBrowser()).toBe("{}");
  // A new change ends the "inBrowser" stage, so the flush saves again.
  write(kept, "two");
  kept.flush();
  expect(inBrowser()).toContain("two");
  isAway = false;
  await vi.advanceTimersByTimeAsync(3000);
  expect([parts.map(String), inBrowser()]).toEqual([["two"], "{}"]);
});

it("forgets at once what was given up", async () => {
  const kept = open();
  write(kept, "one");
  await kept.send();
  text = null;
  kept.noteChange();
  await kept.send();
  // The change above had started a timer. Giving up the text cancels it, so "nothing" is sent only
  // once.
  await vi.advanceTimersByTimeAsync(3000);
  expect(parts.map(String)).toEqual(["one", "nothing"]);
});
