import { spawn } from "node:child_process";
import { once } from "node:events";
import { expect, it } from "vitest";

const GUARD = JSON.stringify(new URL("./processGuard.ts", import.meta.url).href);

/** A host starts the script and is killed. The script's processes share its output, which ends with the last. */
async function outliving(script: string, ending: string, dies: "at once" | "once it runs") {
  const code = `
    import { spawn } from "node:child_process";
    import { guarded } from ${GUARD};
    const die = () => process.kill(process.pid, "SIGKILL");
    guarded((mark) => {
      const program = spawn("bash", ["--norc", "-c", ${JSON.stringify(script)}], {
        detached: true,
        env: { ...process.env, ...mark },
        stdio: ["pipe", "inherit", "ignore", "pipe"],
      });
      ${dies === "at once" ? "die()" : 'program.stdio[3].once("data", die)'};
      return program;
    }, "${ending}");`;
  const host = spawn(process.execPath, ["--import", "tsx", "--input-type=module", "-e", code]);
  let output = "";
  host.stdout.on("data", (text) => {
    output += text;
  });
  const [, signal] = await once(host, "close");
  expect(signal).toBe("SIGKILL");
  return output;
}

it("ends a program whose host was killed before it could tell its number", async () => {
  await outliving("sleep 100 & sleep 100; :", "prompt", "at once");
});

it("ends what a program starts while it is being ended", async () => {
  await outliving("set -m; echo >&3; for _ in {1..300}; do sleep 100 & done; wait", "prompt", "once it runs");
});

it("lets a patient program work on, and asks it to end before it is killed", async () => {
  const script = "trap 'echo tidied; exit' TERM; echo >&3; read -r; echo worked; sleep 100 & wait";
  expect(await outliving(script, "patient", "once it runs")).toBe("worked\ntidied\n");
});
