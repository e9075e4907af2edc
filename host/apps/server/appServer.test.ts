/*
 * Tests when `AppServer` restarts, gives up and stops, with fake timers and made-up processes that
 * answer at once. Each launch adds a function to `exits` that ends its process.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { AppServer } from "./appServer";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function makeServer() {
  const exits: (() => void)[] = [];
  const launch = async () => {
    const ended = new Promise<void>((resolve) => exits.push(resolve));
    const stop = async () => exits.at(-1)?.();
    return {
      socket: "",
      answered: Promise.resolve(),
      ended,
      stop,
      describe: (line: string) => `${line}\nLast output:\nboom`,
    };
  };
  return { server: new AppServer({ launch, runsOn: false, changed: () => {} }), exits };
}

it("gives a server up at its fifth exit in a minute, until the user asks again", async () => {
  const { server, exits } = makeServer();
  // Both calls must share one start, or `exits` would hold more than five at the end.
  await Promise.all([server.open(), server.open()]);
  for (let exit = 0; exit < 5; exit++) {
    exits[exit]();
    // Covers the longest delay before a restart. The exits come at 0, 4, 8, 12 and 16 seconds, all
    // within one minute.
    await vi.advanceTimersByTimeAsync(4000);
  }
  expect(exits).toHaveLength(5);
  await expect(server.use(async () => {})).rejects.toThrow(/keeps exiting.*boom/s);
  await server.open();
  expect(server.runtime).toBe("serving");
});

it("stops an unused server, but not under a request that is still running", async () => {
  const { server, exits } = makeServer();
  await server.open();
  // Ends at 200 seconds. The 90 idle seconds count from there, so the stop comes at 290.
  void server.use(() => new Promise((resolve) => setTimeout(resolve, 200_000)));
  await vi.advanceTimersByTimeAsync(280_000);
  expect(server.runtime).toBe("serving");
  await vi.advanceTimersByTimeAsync(20_000);
  expect([server.runtime, exits.length]).toEqual(["idle", 1]);
});
