import type { RunningVantre } from "../tests/support/vantre";
import { askFor, running } from "./hostInside";

const WATCH = `
  import { monitorEventLoopDelay } from "node:perf_hooks";
  const delay = monitorEventLoopDelay({ resolution: 1 });
  delay.enable();
  process.on("SIGUSR2", () => {
    console.log("Held: " + delay.max / 1e6);
    delay.reset();
  });
`;

/** Environment for a host that notes how long its loop is held at a time. */
export const watchLoop = running(WATCH);

/** The longest hold since the last question, in milliseconds. */
export const longestHold = async (vantre: RunningVantre): Promise<number> =>
  Number(await askFor("Held", vantre));
