/*
 * Checks with real programs which file `runToEnd` starts for a bare name. Each test plants a
 * program in a temporary folder and sets the PATH to match.
 */
import { chmod, copyFile, writeFile } from "node:fs/promises";
import { delimiter, join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { makeFolder } from "../../tests/support/vantre";
import { runToEnd } from "./spawn";

const isWindows = process.platform === "win32";

async function folderWith(name: string, script: string): Promise<string> {
  const folder = await makeFolder();
  onTestFinished(folder.remove);
  await writeFile(join(folder.path, name), script);
  await chmod(join(folder.path, name), 0o755);
  return folder.path;
}

it("takes no program from the working folder, whatever the PATH says", async () => {
  const cwd = await folderWith(isWindows ? "planted.cmd" : "planted", "echo planted");
  if (isWindows) await copyFile("C:\\windows\\system32\\hostname.exe", join(cwd, "planted.exe"));
  // An empty entry and "." both stand for the working folder. As they're relative, `locate`
  // searches by itself on Linux too.
  const env = { ...process.env, PATH: ["", ".", process.env.PATH].join(delimiter) };
  await expect(runToEnd("planted", [], { cwd, env })).rejects.toMatchObject({ code: "ENOENT" });
  expect((await runToEnd("node", ["-p", "1"], { cwd, env })).stdout).toBe("1\n");
});

it.runIf(process.platform === "linux")(
  "leaves git alone on a Mac without developer tools, where it would only open a dialog",
  async () => {
    // `locate` reads the platform on each call, so faking it after the import still works.
    const platform = vi.spyOn(process, "platform", "get").mockReturnValue("darwin");
    onTestFinished(() => platform.mockRestore());
    await expect(runToEnd("git", ["--version"], { env: { PATH: "/usr/bin" } })).rejects.toMatchObject({
      code: "ENOENT",
    });
    // The user's own git is taken although /usr/bin comes first in the PATH.
    const own = await folderWith("git", "#!/bin/sh\necho own");
    expect((await runToEnd("git", ["--version"], { env: { PATH: `/usr/bin:${own}` } })).stdout).toBe("own\n");
  },
);

it.runIf(isWindows)(
  "starts the scripts that Windows has for programs, with arguments as they are",
  async () => {
    const folder = await folderWith(
      "greet.cmd",
      `@"${process.execPath}" -p process.argv.slice(1).join() %*\r\n`,
    );
    // Unquoted, the space would split the first argument and `&` would end the command in `cmd`.
    const { stdout } = await runToEnd("greet", ["a b", "c&d"], { env: { ...process.env, PATH: folder } });
    expect(stdout).toBe("a b,c&d\n");
  },
);
