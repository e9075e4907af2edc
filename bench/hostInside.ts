import type { RunningVantre } from "../tests/support/vantre";

const WATCH = `
  import { createHook } from "node:async_hooks";
  import { Session } from "node:inspector";
  const timers = new Map();
  createHook({
    init(id, kind) {
      const maker = kind === "Timeout" && new Error().stack.split("\\n").slice(2).find((line) => !/node:(internal|timers)/.test(line));
      if (maker && maker.includes("file:")) timers.set(id, maker.trim());
    },
    destroy: (id) => timers.delete(id),
  }).enable();
  process.on("SIGUSR2", () => {
    const scripts = [];
    const session = new Session();
    session.connect();
    session.on("Debugger.scriptParsed", ({ params }) => params.url.startsWith("file:") && scripts.push(params.url));
    session.post("Debugger.enable");
    session.disconnect();
    console.log("Inside: " + JSON.stringify({ timers: [...timers.values()], scripts }));
  });
`;

/** The native part of the bridge's packing, and what finds it. */
const OF_THE_BRIDGE = /msgpackr-extract|node-gyp-build|detect-libc/;

/** Environment for a host that can tell what it has loaded and what it waits for. */
export const watchHost = { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(WATCH)}` };

/** Of the host's own thread: where each pending timer was set, and the packages it has loaded. */
export async function askHost({ process: host, output }: RunningVantre) {
  const from = output().length;
  host.kill("SIGUSR2");
  for (;;) {
    const told = output()
      .slice(from)
      .match(/^Inside: (.+)\n/m);
    if (told) {
      const { timers, scripts } = JSON.parse(told[1]) as Record<string, string[]>;
      const packages = scripts.flatMap((url) => url.match(/.*node_modules\/((?:@[^/]+\/)?[^/]+)/)?.[1] ?? []);
      return {
        timers,
        libraries: [...new Set(packages)].filter((name) => !OF_THE_BRIDGE.test(name)),
      };
    }
    await new Promise((resolve) => setTimeout(resolve, 5));
  }
}
