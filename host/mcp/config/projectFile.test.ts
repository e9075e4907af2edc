import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { projectFileOf, readProjectFile, writeProjectEntry } from "./projectFile";

it("changes the entry that counts where a name stands twice, and leaves none behind", async () => {
  const project = await mkdtemp(join(tmpdir(), "mcp-"));
  onTestFinished(() => rm(project, { recursive: true }));
  const file = projectFileOf(project);
  await writeFile(
    file,
    `{
  "mcpServers": {
    "a": { "command": "one" },
    "b": { /* ours */ "command": "b" },
    "a": { "command": "two" }
  }
}`,
  );
  expect(await readProjectFile(project)).toMatchObject({ a: { command: "two" } });
  await writeProjectEntry(project, "a", { command: "three" });
  expect(await readProjectFile(project)).toEqual({ a: { command: "three" }, b: { command: "b" } });
  await writeProjectEntry(project, "a", undefined);
  expect(await readProjectFile(project)).toEqual({ b: { command: "b" } });
  expect(await readFile(file, "utf8")).toContain("/* ours */");
});
