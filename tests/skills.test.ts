/*
 * Runs a host against a prepared home folder, git repository and skill registry, and follows
 * skills from discovery through install, use, update and removal to restoring. The tests share one
 * testbed and one set of sources, so skills, commits and the registry's status carry over from one
 * test to the next. Changes on the disk are noticed by the host in its own time, which is why some
 * checks poll, while the answer to an install is checked directly.
 */
import { chmod, lstat, mkdir, readdir, readFile, stat, symlink, utimes, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { PermissionMode, type SkillSource } from "../contract";
import { callTools } from "./support/callTools";
import { needsProgram } from "./support/programs";
import { skillText, startSkillSources, writeFiles } from "./support/skillSources";
import { openTestbed, type Testbed } from "./support/testbed";

const hasGit = needsProgram("git");
let testbed: Testbed;
let sources: Awaited<ReturnType<typeof startSkillSources>>;
/**
 * Looks testbed up at each call, because it's still unset when this line runs and gets its value
 * in beforeAll.
 */
const request: Testbed["client"]["request"] = (...args) => testbed.client.request(...args);
const install = (source: SkillSource, force?: boolean) =>
  request("skill:install", { source, scope: "user-vantre", force });
/**
 * Without arguments this is the folder that holds the installed skills.
 */
const installed = (...path: string[]) => join(testbed.dataDir, "skills", ...path);

beforeAll(async () => {
  // Without git neither variable is set, which is why the teardown uses optional chaining on both.
  if (!hasGit) return;
  sources = await startSkillSources(["tables"]);
  testbed = await openTestbed({ env: () => sources.env });
  await request("window:save-project", testbed.project.path);
});
afterAll(() => Promise.all([testbed?.close(), sources?.stop()]));

it("notices a project's first skill, lets it go before the user's, and lists a broken one apart", async () => {
  await writeFiles(sources.home, { ".claude/skills/review/SKILL.md": skillText("review", "The user's.") });
  expect(await request("skill:get-all")).toMatchObject([{ name: "review", scope: "user-claude" }]);
  // Counted before the files are written, so that the wait below can't be satisfied by an event
  // that came earlier.
  const told = testbed.client.events("skills:updated").length;
  await writeFiles(testbed.project.path, {
    ".agents/skills/review/SKILL.md": skillText("review", "The project's."),
    ".agents/skills/broken/SKILL.md": skillText("other"),
  });
  await vi.waitFor(async () => {
    expect(testbed.client.events("skills:updated").length).toBeGreaterThan(told);
    expect(await request("skill:get-failed")).toMatchObject([{ scope: "project-agents", level: "error" }]);
  });
  // The order is part of the check: the project's skill comes first, and the user's skill of the
  // same name points to the file that shadows it.
  const [own, users] = await request("skill:get-all");
  expect([own.scope, users.shadowedBy]).toEqual(["project-agents", own.filePath]);
  // Passing the listed entry reaches the shadowed skill. Asking by the name alone, as further
  // down, gives the project's.
  expect(await request("skill:get", users)).toMatchObject({ body: "The user's." });
  // A skill that loaded well must not be removable through the request meant for failed ones.
  expect(
    await request("skill:uninstall-failed", { filePath: own.filePath, scope: own.scope }),
  ).toHaveProperty("error");

  await request("skill:toggle", { name: "review", scope: "project-agents", enabled: false });
  // A disabled skill can still be read, but invoking it gives an error.
  expect(await request("skill:get", { name: "review" })).toMatchObject({ body: "The project's." });
  expect(await request("skill:invoke", { name: "review", chatId: "c" })).toHaveProperty("error");
  await request("skill:set-source-enabled", { sourceEnabled: { agents: false, claude: false } });
  expect(await request("skill:get-all")).toEqual([]);
});

it("installs from a repository, is used, updated, removed and restored", async () => {
  // 8,000 times five characters make 40,000, with END behind them: the preview and the tool result
  // must both reach the end of a long text.
  const long = "word ".repeat(8000);
  await writeFiles(sources.repository, { "deep/pdf-tables/run.sh": "echo hi" });
  await chmod(join(sources.repository, "deep/pdf-tables/run.sh"), 0o755);
  // A link that leads out of the skill's folder. After the install, lstat must find an entry of
  // this name that is no link; it would throw if there were none.
  await symlink("/etc/passwd", join(sources.repository, "deep/pdf-tables/leak"));
  await sources.commit({
    "deep/pdf-tables/SKILL.md": skillText("tables", `Extract $ARGUMENTS. ${long}END`, "version: 1.10\n"),
    "README.md": "",
  });
  const source = {
    kind: "registry",
    skillId: "acme/kit/tables",
    ownerRepo: "acme/kit",
    slug: "tables",
  } as const;
  expect(await request("skill:get-readme-preview", source)).toMatchObject({
    markdown: expect.stringContaining("END"),
  });
  expect(await install(source)).toEqual({ ok: true, name: "tables", version: "1.10" });
  expect((await lstat(installed("tables", "leak"))).isSymbolicLink()).toBe(false);
  // The mask 0o100 picks the owner's execute bit, which 0o755 set in the repository and the
  // install has to carry over.
  expect((await stat(installed("tables", "run.sh"))).mode & 0o100).toBeTruthy();

  const { results, asked } = await callTools(
    testbed,
    [
      ["skill_search", { query: "extract a table" }],
      ["invoke_skill", { name: "tables" }],
      ["Read", { file_path: installed("tables", "run.sh") }],
      ["Read", { file_path: join(testbed.dataDir, "skills.json") }],
    ],
    { permissionMode: PermissionMode.EditFreely, skillSearch: true },
  );
  expect(results[0].raw).toBe("- tables: Helps with tables");
  expect(results[1].raw).toMatch(/^<skill_content name="tables">\nACTIVE.*END\n\nIMPORTANT.*run\.sh/s);
  // The call gives no arguments, so $ARGUMENTS in the skill's text is replaced by this wording.
  expect(results[1].raw).toContain("Extract [what your task is about].");
  expect(results[2].raw).toContain("echo hi");
  // Of the four calls exactly one may lead to a question to the user.
  expect(asked).toHaveLength(1);

  // Reads the lockfile anew at each call. It gives undefined once the skill is uninstalled, which
  // is checked below.
  const lock = async () => (await request("skill:get-lockfile")).skills.tables?.["user-vantre"];
  await sources.commit({ "deep/pdf-tables/SKILL.md": skillText("tables", "Newer.") });
  const { skills: [found] = [] } = await request("skill:search-registry", { query: "tables" });
  // The registry already knows the new commit while the lockfile still holds the installed one.
  // Installing again has to make the two equal.
  expect(found.sha).not.toBe((await lock())?.installedRef);
  expect(await install(source)).toMatchObject({ ok: true });
  expect((await lock())?.installedRef).toBe(found.sha);
  // Five seconds ahead of now, so the file looks changed after its install. Its content stays the
  // same, and still a plain install must ask before replacing it.
  const edited = new Date(Date.now() + 5000);
  await utimes(installed("tables", "SKILL.md"), edited, edited);
  expect(await install(source)).toMatchObject({ needsConfirmation: true });

  const removed = (await request("skill:uninstall", { name: "tables" })) as { trashId: string };
  expect([await request("skill:get-all"), await lock()]).toEqual([[], undefined]);
  // An id that climbs out of the trash as a path. Its answer isn't checked, but the removed skill
  // must still be restorable afterwards.
  await request("skill:purge-trash", { trashId: "../skills" });
  expect(await request("skill:restore-uninstalled", removed)).toEqual({ name: "tables" });
  expect(await request("skill:get", { name: "tables" })).toMatchObject({ body: "Newer." });
  expect((await lock())?.source).toEqual(source);

  // Being switched off must not outlive the uninstall: the skill comes back enabled when it's
  // installed anew.
  await request("skill:toggle", { name: "tables", scope: "user-vantre", enabled: false });
  await request("skill:uninstall", { name: "tables" });
  await install(source);
  expect(await request("skill:get-all")).toMatchObject([{ name: "tables", enabled: true }]);

  // The same query succeeded earlier in this test, so there is a result to fall back on, marked as
  // stale.
  sources.registry.status = 429;
  expect(await request("skill:search-registry", { query: "tables" })).toMatchObject({
    stale: true,
    errorReason: "rate-limited",
    skills: [{ slug: "tables" }],
  });
});

it("replaces a skill from another source only when asked to, and keeps it when that fails", async () => {
  await writeFiles(installed(), { "notes/SKILL.md": skillText("notes", "By hand.") });
  const path = join(testbed.project.path, "download");
  await mkdir(path);
  await symlink(testbed.dataDir, join(path, "out"));
  // There is no description here, so the install fails even with force, and the skill that was
  // written by hand has to survive it.
  await writeFile(join(path, "SKILL.md"), "---\nname: notes\n---\n");
  expect(await install({ kind: "local", path }, true)).toMatchObject({
    error: expect.stringContaining("description"),
  });

  await writeFile(join(path, "SKILL.md"), skillText("notes", "Downloaded."));
  expect(await install({ kind: "local", path })).toMatchObject({
    collision: { name: "notes", existingSource: { kind: "local", path: installed("notes") } },
  });
  expect(await readFile(installed("notes", "SKILL.md"), "utf8")).toContain("By hand.");
  expect(await install({ kind: "local", path }, true)).toMatchObject({ ok: true });
  // The link "out" from the download isn't taken along, and no entry with a leading dot may stay
  // behind in the skills folder.
  expect(await readdir(installed("notes"))).toEqual(["SKILL.md"]);
  expect((await readdir(installed())).filter((name) => name.startsWith("."))).toEqual([]);
});

it("offers the skills of a collection on the disk, and warns of a long description", async () => {
  const kit = join(testbed.project.path, "kit");
  // "Helps " 200 times makes 1,200 characters, which brings a warning and not an error: the skill
  // is still listed.
  const wordy = skillText("wordy").replace("Helps", "Helps ".repeat(200));
  await writeFiles(kit, { "skills/wordy/SKILL.md": wordy, "skills/other/SKILL.md": skillText("other") });
  // The space before the path is deliberate: parsing has to drop it.
  const { source } = await request("skill:parse-source", { input: ` ${kit}` });
  expect(source).toEqual({ kind: "local", path: kit });
  expect(await install({ kind: "local", path: kit })).toMatchObject({
    code: "MISSING_SKILL_MD",
    folders: expect.arrayContaining(["skills/wordy", "skills/other"]),
  });
  expect(await install({ kind: "local", path: join(kit, "skills/wordy") })).toMatchObject({ ok: true });
  await vi.waitFor(async () =>
    expect((await request("skill:get-all")).map(({ name }) => name)).toContain("wordy"),
  );
  expect(await request("skill:get-failed")).toContainEqual(
    expect.objectContaining({ level: "warning", filePath: installed("wordy", "SKILL.md") }),
  );
});

// The last two rows need no repository to answer. A ref with leading dashes could be taken by git
// for an option, so it's refused as a source, and port 1 on the own machine is expected to refuse
// the connection.
it.each([
  [{ kind: "github", ownerRepo: "acme/kit", ref: "gone" }, "REF_NOT_FOUND"],
  [{ kind: "github", ownerRepo: "acme/none" }, "REPO_NOT_FOUND"],
  [{ kind: "github", ownerRepo: "acme/kit", subPath: "deep" }, "MISSING_SKILL_MD"],
  [{ kind: "github", ownerRepo: "acme/kit", ref: "--upload-pack=touch" }, "INVALID_SOURCE"],
  [{ kind: "url", url: "http://127.0.0.1:1/kit.git" }, "NETWORK_ERROR"],
] as const)("answers %j with %s", async (source, code) => {
  expect(await install(source)).toMatchObject({ code });
});
