import type { RunningVantre } from "../tests/support/vantre";

/** Node options for a host that runs this module before its own code. */
export const running = (module: string) => ({
  NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(module)}`,
});

/** Sends the host a signal, for which it prints a line that begins with this word; answers the rest of the line. */
export async function askFor(word: string, { process: host, output }: RunningVantre): Promise<string> {
  const from = output().length;
  host.kill("SIGUSR2");
  for (;;) {
    const told = output()
      .slice(from)
      .match(new RegExp(`^${word}: (.+)\n`, "m"));
    if (told) return told[1];
    await new Promise((resolve) => setTimeout(resolve, 2));
  }
}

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
export const watchHost = running(WATCH);

/** Of the host's own thread: where each pending timer was set, and the packages it has loaded. */
export async function askHost(vantre: RunningVantre) {
  const { timers, scripts } = JSON.parse(await askFor("Inside", vantre)) as Record<string, string[]>;
  const packages = scripts.flatMap((url) => url.match(/.*node_modules\/((?:@[^/]+\/)?[^/]+)/)?.[1] ?? []);
  return {
    timers,
    libraries: [...new Set(packages)].filter((name) => !OF_THE_BRIDGE.test(name)),
  };
}
