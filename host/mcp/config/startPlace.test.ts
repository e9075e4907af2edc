/*
 * Checks which folder `startPlace` picks for a server from the user's settings, and that it
 * refuses to start a program lying in the project.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { makeFolder } from "../../../tests/support/vantre";
import { projectIn } from "../../storage/knownProjects";
import { startPlace } from "./startPlace";

it("starts a user's server where a project can put nothing in its place", async () => {
  const folder = await makeFolder();
  onTestFinished(folder.remove);
  const [project, neutral] = [join(folder.path, "project"), join(folder.path, "neutral")];
  await mkdir(project);
  // An empty file is enough, since `startPlace` only checks that the path exists. Without it,
  // `node server.js` wouldn't be rejected.
  await writeFile(join(project, "server.js"), "");
  const start = (command: string, ...args: string[]) =>
    startPlace(
      { scope: "user", project: projectIn(project), config: { command, args } },
      { command, args },
      neutral,
    );
  for (const launcher of ["npx", "npx.cmd", "C:\\Program Files\\nodejs\\NPX.CMD", "cmd /c npx"])
    expect((await start(launcher, "-y", "a-server")).cwd, launcher).toBe(neutral);
  // "npx" counts as a launcher only before a space, `.cmd`, `.exe` or the end, so the argument
  // `npx.json` leaves the server in the project's folder.
  expect((await start("a-server", "npx.json")).cwd).toBe(project);
  for (const node of ["node", "C:\\nodejs\\node.exe"])
    await expect(start(node, "server.js"), node).rejects.toThrow("server.js");
});
