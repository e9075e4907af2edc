/*
 * Checks, through the host's requests, what becomes of a user's settings for a project when its
 * folder is renamed, copied, replaced or restored. One testbed serves all the tests, while
 * beforeEach makes a new folder and gives it skills, hooks, permissions, servers and secrets. The
 * tests then change the folders on disk, and ownIn reads back what the host holds for a given
 * path. Routines stay in the testbed from one test to the next, so the first test has to stay
 * first.
 */
import { cp, mkdir, mkdtemp, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { type Hook, hostText, readRunConfigSnapshot } from "../contract";
import { addPracticeModel } from "./support/practiceModel";
import { accepted, addRoutine, routineInput, runsOf, runToEnd } from "./support/routines";
import { openTestbed, type Testbed } from "./support/testbed";

let bed: Testbed;
/** Each test has its own: a moment after a run, the host still writes into the project, which then can't be deleted. */
let folder: string;
const at = (name: string) => join(folder, name);
/**
 * Looks bed up at the time of the call, since it is assigned only in beforeAll.
 */
const request: Testbed["client"]["request"] = (...args) => bed.client.request(...args);

beforeAll(async () => {
  bed = await openTestbed();
  await addPracticeModel(bed.client);
});
afterAll(() => bed.close());

const hook = (id: string, command: string): Hook => ({
  id,
  name: id,
  enabled: true,
  event: "user_message_submitted",
  action: { type: "command", command },
});
/** What the user has set up and allowed for a project, as it stands in this folder. */
const ownIn = async (folder: string) => {
  // The two requests below name no folder, so the window has to be switched to this one first.
  await request("window:save-project", folder);
  const servers = await request("mcp:get-servers");
  const skills = await request("skill:get-all");
  return {
    skills: skills.flatMap(({ name, enabled }) => (enabled ? [name] : [])),
    hooks: await request("hooks:run", "user_message_submitted", { prompt: "Hi" }, folder),
    commands: (await request("project:loadPermissions", folder)).allowedCommands,
    password: (await request("db:get-secrets", folder)).password,
    servers: Object.fromEntries(Object.values(servers).map(({ name, status }) => [name, status])),
  };
};
/**
 * Skills and servers aren't in here: a copy brings some in the files inside it, while an empty
 * folder has none.
 */
const NOTHING = { hooks: "", commands: [], password: "" };

beforeEach(async () => {
  folder = await mkdtemp(join(bed.project.path, "test-"));
  await mkdir(at("app"));
  // Node stays alive on its open stdin and never answers, so an enabled server remains
  // "connecting" in the checks.
  const server = { command: process.execPath, args: ["-e", "process.stdin.resume()"] };
  await writeFile(at("app/.mcp.json"), JSON.stringify({ mcpServers: { shared: server } }));
  await mkdir(at("app/.agents/skills/review"), { recursive: true });
  await writeFile(at("app/.agents/skills/review/SKILL.md"), "---\nname: review\ndescription: Reviews\n---\n");
  await request("window:save-project", at("app"));
  // Switched off, because the skill counts as enabled where no choice of the user applies: the
  // copy in the first test shows it as enabled again.
  await request("skill:toggle", { name: "review", scope: "project-agents", enabled: false });
  await request("chat:ensure-repo", at("app"));
  await request("hooks:set-project", at("app"), [hook("kept", "echo heard")]);
  await request("project:grantPermission", at("app"), "bash", "npm test");
  await request("mcp:add-server", "own", server, "local");
  await request("mcp:enable-server", "shared");
  await request("db:set-secrets", at("app"), { password: "secret", sshPassword: "", sshPrivateKey: "" });
});

it("brings all that a user has set up for a project into its new folder, but not into a copy", async () => {
  // A run before the move, so that the check of the snapshots also covers one that was made under
  // the old path.
  const routineId = await addRoutine(bed.client, { targetProject: at("app") });
  bed.provider.next("Written before.");
  await runToEnd(bed.client, routineId);
  const before = await ownIn(at("app"));
  expect(before).toMatchObject({
    skills: [],
    commands: ["npm test"],
    servers: { own: "connecting", shared: "connecting" },
  });
  await request("store:set", "recentProjects", [{ path: at("app"), lastOpened: 1 }]);
  await request("window:clear-project");
  const id = await request("terminal:create", "sh", [], { cwd: at("app"), projectPath: at("app") });
  // The shell enters the folder only when it has started.
  await expect.poll(() => bed.client.events("terminal:data"), { timeout: 30_000 }).not.toEqual([]);
  // This is the same directory under a new name, so the open terminal must follow it and not count
  // as missing.
  await rename(at("app"), at("renamed"));
  expect(await request("terminal:close-missing-projects")).toEqual([]);
  expect(await request("terminal:list")).toMatchObject([{ id, projectPath: at("renamed") }]);
  expect(await request("store:get", "recentProjects")).toMatchObject([{ path: at("renamed") }]);
  // Now a copy stands at the old path while the original lives on at the new one, so the path
  // alone can't tell which of them the settings belong to.
  await cp(at("renamed"), at("app"), { recursive: true });
  await bed.restart();

  expect(await ownIn(at("app"))).toMatchObject({
    ...NOTHING,
    skills: ["review"],
    servers: { shared: "disabled" },
  });
  const own = await ownIn(at("renamed"));
  expect(own).toMatchObject({
    skills: [],
    commands: ["npm test"],
    password: "secret",
    servers: { own: "connecting", shared: "connecting" },
  });
  expect(own.hooks).toContain("heard");

  bed.provider.next("Written.");
  expect(await runToEnd(bed.client, routineId)).toMatchObject({ note: null, status: "done" });
  const { routine } = accepted(await request("routines:get", routineId));
  expect(routine.target_project).toBe(at("renamed"));
  const runs = await runsOf(bed.client, routineId);
  // There are two runs, from before and after the move; the older one was made for app and must
  // name the new folder as well.
  expect(runs.map((run) => readRunConfigSnapshot(run).target_project)).toEqual([
    at("renamed"),
    at("renamed"),
  ]);
  await request("window:clear-project");
  await rename(at("renamed"), at("again"));
  // Without a restart or a run in between, the list already gives the new path. The array has to
  // match in length, so no other test may have added a routine before.
  expect(await request("routines:list")).toMatchObject({ routines: [{ target_project: at("again") }] });
  await rm(at("again"), { recursive: true });
});

it("gives a folder that takes a project's place none of its rights, and says so, until the project is restored there", async () => {
  const routineId = await addRoutine(bed.client, { targetProject: at("app") });
  await cp(at("app"), at("far/backup"), { recursive: true });
  await request("store:set", "recentProjects", [{ path: at("app"), lastOpened: 1 }]);
  await rm(at("app"), { recursive: true });
  // The path is the same but the directory is new, so the routine must refuse to run here although
  // its target exists.
  await mkdir(at("app"));
  expect(await ownIn(at("app"))).toEqual({ ...NOTHING, skills: [], servers: {} });
  expect(await runToEnd(bed.client, routineId)).toMatchObject({
    status: "failed",
    note: hostText("runFolderReplaced", { folder: at("app") }),
  });
  const told = () => JSON.stringify(bed.client.events("host:notice"));
  await expect.poll(told).toContain(`${at("app")} is another folder`);
  expect(await request("store:get", "recentProjects")).toMatchObject([{ path: at("app") }]);

  await bed.restart();
  await rm(at("app"), { recursive: true });
  // Here a copy is accepted, unlike in the first test, where the original still existed elsewhere.
  await cp(at("far/backup"), at("app"), { recursive: true });
  bed.provider.next("Written.");
  expect(await runToEnd(bed.client, routineId)).toMatchObject({ note: null, status: "done" });
  expect(await ownIn(at("app"))).toMatchObject({ commands: ["npm test"], password: "secret" });
});

it("lets a routine work in the folder that it's saved with, whatever was there before", async () => {
  const routineId = await addRoutine(bed.client, { targetProject: at("app") });
  await rm(at("app"), { recursive: true });
  await mkdir(at("app"));
  await request("window:save-project", at("app"));
  const save = async (targetProject: string | null) =>
    accepted(await request("routines:update", routineId, routineInput({ targetProject })));
  // Saving the unchanged path ties the routine to the directory that is there now; without it, the
  // run would fail as in the test before.
  await save(at("app"));
  bed.provider.next("Written.");
  expect(await runToEnd(bed.client, routineId)).toMatchObject({ note: null, status: "done" });
  expect((await save(null)).target_project).toBe(null);
  expect(accepted(await request("routines:get", routineId)).routine.target_project).toBe(null);
});
