import type { RunningVantre } from "../tests/support/vantre";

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
export const watchLoop = { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(WATCH)}` };

/** The longest hold since the last question, in milliseconds. */
export async function longestHold({ process: host, output }: RunningVantre): Promise<number> {
  const from = output().length;
  host.kill("SIGUSR2");
  for (;;) {
    const held = output()
      .slice(from)
      .match(/^Held: (.+)$/m);
    if (held) return Number(held[1]);
    await new Promise((resolve) => setTimeout(resolve, 2));
  }
}
