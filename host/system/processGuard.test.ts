/*
 * Checks with real processes that nothing a host has started outlives its SIGKILL. Each test gives
 * a bash script to a throwaway Node host, which dies as soon as the script writes to descriptor 3.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { expect, it } from "vitest";

const GUARD = JSON.stringify(new URL("./processGuard.ts", import.meta.url).href);

/**
 * Starts the script from a host that is then killed. Returns the output of all its processes once the last has ended.
 */
async function outliving(script: string, ending: string) {
  const code = `
    import { spawn } from "node:child_process";
    import { guarded } from ${GUARD};
    const program = spawn("bash", ["--norc", "-c", ${JSON.stringify(script)}], {
      detached: true,
      stdio: ["pipe", "inherit", "ignore", "pipe"],
    });
    program.stdio[3].once("data", () => process.kill(process.pid, "SIGKILL"));
    guarded(program, "${ending}");`;
  const host = spawn(process.execPath, ["--import", "tsx", "--input-type=module", "-e", code]);
  let output = "";
  host.stdout.on("data", (text) => {
    output += text;
  });
  // Unlike "exit", "close" also waits until every process that inherited the output has ended, so
  // a survivor would hold up the test.
  const [, signal] = await once(host, "close");
  expect(signal).toBe("SIGKILL");
  return output;
}

it("ends what a program starts while it is being ended", async () => {
  // `set -m` gives each `sleep` a process group of its own, so killing bash's group alone would
  // miss them.
  await outliving("set -m; echo >&3; for _ in {1..300}; do sleep 100 & done; wait", "prompt");
});

it("lets a patient program work on, and asks it to end before it is killed", async () => {
  const script = "trap 'echo tidied; exit' TERM; echo >&3; read -r; echo worked; sleep 100 & wait";
  expect(await outliving(script, "patient")).toBe("worked\ntidied\n");
});
