import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { skillText, writeFiles } from "../../tests/support/skillSources";
import { unmovedProjects } from "../../tests/support/unmovedProjects";
import { makeFolder } from "../../tests/support/vantre";
import { skillsChannels } from "./channels";
import { openSkills } from "./openSkills";
import { readSkills } from "./readSkills";

it("forks a built-in skill once, and never removes it or writes over the fork", async () => {
  const { path: dataDir, remove } = await makeFolder();
  onTestFinished(remove);
  // Keeps skills in the real home folder out of the list, which must have exactly two entries
  // below.
  vi.stubEnv("HOME", dataDir);
  await writeFiles(dataDir, { "shipped/plan/SKILL.md": skillText("plan") });
  const services = {
    dataDir,
    known: unmovedProjects,
    skillsDir: join(dataDir, "skills"),
    shippedSkillsDir: join(dataDir, "shipped"),
    shippedCommandsDir: "",
    picker: { pick: async () => null },
    reportDamage: console.error,
    windows: { broadcast() {}, list: () => [], send() {} },
    projects: { of: () => null, onBind() {} },
    threads: { run: (_task: string, entries: never) => readSkills(entries) } as never,
    ending: { before() {} },
  };
  const skills = await openSkills(services);
  const { requests } = skillsChannels({ ...services, skills });
  const caller = { windowId: "1", pageId: "1" };
  const filePath = join(services.skillsDir, "plan", "SKILL.md");

  expect(await requests["skill:uninstall"](caller, { name: "plan" })).toMatchObject({
    code: "BUNDLED_REFUSED",
  });
  expect(await requests["skill:fork-to-user"](caller, { name: "plan" })).toEqual({ filePath });
  // The fork comes first and wins. The built-in skill stays listed, marked as shadowed by the
  // fork's file.
  expect(await skills.list(null)).toMatchObject([{ scope: "user-vantre" }, { shadowedBy: filePath }]);
  // The edit makes the fork differ from the built-in skill, so the last check would notice if the
  // second fork had replaced it.
  await writeFile(filePath, skillText("plan", "Mine."));
  expect(await requests["skill:fork-to-user"](caller, { name: "plan" })).toHaveProperty("error");
  expect(await readFile(filePath, "utf8")).toContain("Mine.");
});
