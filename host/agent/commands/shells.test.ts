import { execFileSync, spawn } from "node:child_process";
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, expect, it } from "vitest";
import { createShells } from "./shells";

const shells = createShells();
afterAll(() => shells.stopAll());

async function run(text: string) {
  const command = shells.run({ text, cwd: "/tmp", env: { GREETING: "it's me" } });
  let output = "";
  command.stdout.on("data", (chunk) => {
    output += chunk;
  });
  return { ...(await command.ended), output };
}

const isAlive = (pid: number) => {
  try {
    return !execFileSync("ps", ["-o", "stat=", "-p", String(pid)], { encoding: "utf8" }).startsWith("Z");
  } catch {
    return false;
  }
};

it.each([
  ["new", false],
  ["waiting", true],
])("runs a command in a %s shell", async (_, warm) => {
  if (warm) {
    shells.warmUp();
    await sleep(50);
  }
  expect(await run('echo "$GREETING"; pwd; exit 3')).toEqual({
    code: 3,
    signal: null,
    leftProcesses: false,
    output: "it's me\n/tmp\n",
  });
});

it("ends everything a command started when it's stopped", async () => {
  const command = shells.run({ text: "sleep 60 & echo $!; sleep 60", cwd: "/tmp" });
  const background = Number(await new Promise((resolve) => command.stdout.once("data", resolve)));
  expect(isAlive(background)).toBe(true);
  await command.stop();
  expect(isAlive(background)).toBe(false);
});

it("doesn't leave processes behind when a command ends", async () => {
  const { output, leftProcesses } = await run("sleep 60 >/dev/null 2>&1 & echo $!");
  expect(leftProcesses).toBe(true);
  expect(isAlive(Number(output))).toBe(false);
});

it("ends commands even when the host is killed", async () => {
  const host = spawn(
    process.execPath,
    [
      "--import",
      "tsx",
      "--input-type=module",
      "-e",
      `
    import { createShells } from ${JSON.stringify(new URL("./shells.ts", import.meta.url).pathname)};
    const command = createShells().run({ text: "echo $$; sleep 60", cwd: "/tmp" });
    command.stdout.on("data", (pid) => process.stdout.write(pid));
  `,
    ],
    { stdio: ["ignore", "pipe", "inherit"] },
  );
  const pid = Number(await new Promise((resolve) => host.stdout.once("data", resolve)));
  host.kill("SIGKILL");
  for (let i = 0; i < 100 && isAlive(pid); i++) await sleep(20);
  expect(isAlive(pid)).toBe(false);
});
