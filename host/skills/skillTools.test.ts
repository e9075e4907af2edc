import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import type { Skill } from "../../contract";
import { skillText, writeFiles } from "../../tests/support/skillSources";
import { makeFolder } from "../../tests/support/vantre";
import { wrapSkill } from "./skillTools";

it("loads the beginning of instructions that no model could follow whole, and says where they go on", async () => {
  const { path: baseDir, remove } = await makeFolder();
  onTestFinished(remove);
  const filePath = join(baseDir, "SKILL.md");
  const rules = Array.from({ length: 20_000 }, (_, index) => `Rule ${index} holds.`).join("\n");
  await writeFiles(baseDir, { "SKILL.md": skillText("long", rules) });
  const wrapped = await wrapSkill({ name: "long", baseDir, filePath } as Skill);
  const [, last, line] =
    /\n(.+)\n\[Cut here\. Read on in .*SKILL\.md, from line (\d+)\.\]\n/.exec(wrapped) ?? [];
  expect(wrapped.length).toBeLessThan(61_000);
  expect((await readFile(filePath, "utf8")).split("\n")[Number(line) - 1].startsWith(last)).toBe(true);
});
