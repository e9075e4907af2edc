/*
 * Runs the reader and the writer of a project's .mcp.json on real files. Each test creates a
 * temporary folder of its own, writes a starting text, changes or reads it through the project
 * functions, and then compares the servers found. Where comments or the choice of list matter, it
 * looks at the raw text too, since parsing drops the former and `readProjectFile` merges the
 * lists.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { projectFileOf, readProjectFile, writeProjectEntry } from "./projectFile";

it("changes the entry that counts where a name stands twice, and leaves none behind", async () => {
  const project = await mkdtemp(join(tmpdir(), "mcp-"));
  // Registered before anything can fail, so the folder is also removed after a failed expectation.
  onTestFinished(() => rm(project, { recursive: true, maxRetries: 10 }));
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
  // The first "a" is cut out before the remaining one is changed. Otherwise the edit would go to
  // the first, and reading would still return "two".
  await writeProjectEntry(project, "a", { command: "three" });
  expect(await readProjectFile(project)).toEqual({ a: { command: "three" }, b: { command: "b" } });
  // Removing takes out every entry of this name. If one stayed behind, the server would reappear
  // with an older command.
  await writeProjectEntry(project, "a", undefined);
  expect(await readProjectFile(project)).toEqual({ b: { command: "b" } });
  expect(await readFile(file, "utf8")).toContain("/* ours */");
});

it("keeps an entry in the list in which another editor looks for it", async () => {
  const project = await mkdtemp(join(tmpdir(), "mcp-"));
  onTestFinished(() => rm(project, { recursive: true, maxRetries: 10 }));
  await writeFile(projectFileOf(project), '{ "servers": { "a": { "command": "a" } } }');
  await writeProjectEntry(project, "a", { command: "b" });
  // "c" is in neither list. It goes to `servers` because the file has no `mcpServers`.
  await writeProjectEntry(project, "c", { command: "c" });
  // Parsed directly, because `readProjectFile` would return the same servers if "c" had landed in
  // a new `mcpServers`.
  expect(JSON.parse(await readFile(projectFileOf(project), "utf8"))).toEqual({
    servers: { a: { command: "b" }, c: { command: "c" } },
  });
  await writeProjectEntry(project, "a", undefined);
  expect(Object.keys(await readProjectFile(project))).toEqual(["c"]);
});

it("says where servers belong that stand elsewhere, and needs none", async () => {
  const project = await mkdtemp(join(tmpdir(), "mcp-"));
  onTestFinished(() => rm(project, { recursive: true, maxRetries: 10 }));
  const read = async (content: unknown) => {
    await writeFile(projectFileOf(project), JSON.stringify(content));
    return readProjectFile(project);
  };
  const list = { a: { command: "a" } };
  // A `mcpServers` of null is refused too: only an absent one can count as empty.
  for (const content of [list, { mcp: { servers: list } }, [list], { mcpServers: null }])
    await expect(read(content)).rejects.toThrow("must stand in");
  // In the last one, `other` holds an object, but this doesn't matter once `mcpServers` is there.
  for (const content of [{}, { $schema: "x", inputs: [] }, { mcpServers: {}, other: {} }])
    expect(await read(content)).toEqual({});
});

it("removes an entry without the comments of its neighbours", async () => {
  const project = await mkdtemp(join(tmpdir(), "mcp-"));
  onTestFinished(() => rm(project, { recursive: true, maxRetries: 10 }));
  const file = projectFileOf(project);
  // The first comment contains a comma, which mustn't be taken for the one that separates the
  // entries.
  const text = `{
  "mcpServers": {
    "a": { "command": "a" }, // for the docs, and more
    // only in the office
    "b": { "command": "b" },
    /* asks for a key */
    "c": { "command": "c" }
  }
}`;
  const without = async (name: string) => {
    // Each removal starts from all three entries, so first, middle and last place are tried
    // separately.
    await writeFile(file, text);
    await writeProjectEntry(project, name, undefined);
    expect(Object.keys(await readProjectFile(project))).toEqual(
      ["a", "b", "c"].filter((one) => one !== name),
    );
    return readFile(file, "utf8");
  };
  for (const name of ["a", "b", "c"]) {
    const left = await without(name);
    // The line comments are checked with their line break. Without it, they would swallow whatever
    // follows.
    for (const comment of ["// for the docs, and more\n", "// only in the office\n", "/* asks for a key */"])
      expect(left).toContain(comment);
    // `JSON.parse` refuses a trailing comma, which `readProjectFile` accepts. So this notices if
    // the comma after "b" stays when "c" is removed.
    expect(() => JSON.parse(left.replace(/\/\/.*|\/\*.*\*\//g, ""))).not.toThrow();
  }
});
