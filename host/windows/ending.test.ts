import { afterEach, expect, it, vi } from "vitest";
import { createEnding } from "./ending";

afterEach(() => void vi.restoreAllMocks());

it("asks about work when the console is closed, unless nobody is there to answer", async () => {
  const exit = vi.spyOn(process, "exit").mockReturnValue(undefined as never);
  vi.spyOn(console, "error").mockReturnValue();
  let countWork: (() => Promise<unknown>) | undefined;
  const mayQuit = async (count: typeof countWork) => {
    countWork = count;
    return false;
  };
  const hasWindow = vi.fn(() => true);
  const log = { settled: async () => {}, error: console.error };
  const ending = createEnding({ mayQuit, canBeAnswered: hasWindow }, log);
  ending.breaksOff("generations", () => 1);
  await ending.request("SIGHUP");
  expect(await countWork?.()).toMatchObject({ generations: 1 });
  expect(exit).not.toHaveBeenCalled();

  hasWindow.mockReturnValue(false);
  const now = Date.now();
  vi.spyOn(Date, "now").mockReturnValue(now + 1000);
  await ending.request("SIGHUP");
  expect(exit).toHaveBeenCalledWith(0);
});
