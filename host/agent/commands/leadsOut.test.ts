/*
 * Checks on Windows that paths in the form of Git's bash are matched with the project's folder,
 * both when allowed commands are granted and when danger is looked for.
 */
import { expect, it } from "vitest";
import { createChatPaths } from "../paths/chatPaths";
import { isCommandGranted } from "./commandGrants";
import { findDanger } from "./findDanger";

it.runIf(process.platform === "win32")(
  "knows the project by the name that Git's bash has for it",
  async () => {
    const projectDir = process.cwd();
    const place = { isProjectThere: () => true, toolOutput: () => projectDir };
    const paths = createChatPaths(projectDir, place, async () => []);
    // Turns `C:\work\app` into `/c/work/app`: the drive letter becomes lowercase and loses its
    // colon.
    const inBash = `/${projectDir[0].toLowerCase()}${projectDir.slice(2).replaceAll("\\", "/")}`;
    const runs = (command: string) =>
      isCommandGranted(
        command,
        { starts: ["npm test", "cat"], lines: [] },
        { project: { folder: projectDir }, paths },
      );
    expect(await runs(`cd ${inBash} && npm test`)).toBe(true);
    expect(await runs(`cat ${inBash}/package.json`)).toBe(true);
    expect(await runs("cat /c/windows/win.ini")).toBe(false);
    // The path begins with the project's folder, but `..` leads out of it, so comparing only the
    // beginning wouldn't do.
    expect(await runs(`cat ${inBash}/../windows/win.ini`)).toBe(false);
    expect(findDanger(`rm -rf ${inBash}/dist /tmp/copy`, projectDir)).toBeUndefined();
    expect(findDanger(`rm -rf ${inBash}/../windows`, projectDir)).toBeDefined();
  },
);
