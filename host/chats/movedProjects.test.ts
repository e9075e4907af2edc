/*
 * Runs the chat store on real folders that are copied, renamed, linked and swapped, and checks
 * which folder keeps its chats' ids and which gets new ones. Before each test there is an empty
 * project folder `app` and a started host; `makeChats` then adds two chats, one of which names the
 * other. `start` plays a restart by replacing `chats` and `known`, which the helpers look up at
 * each call. Tests that move a folder without a restart afterwards check what a running host does
 * when a project changes its place under it.
 */
import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, renameSync } from "node:fs";
import {
  cp,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  realpath,
  rename,
  rm,
  symlink,
  writeFile,
} from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { afterEach, beforeEach, expect, it } from "vitest";
import { PermissionMode, type SavedDagState } from "../../contract";
import { allSaved } from "../storage/createSaver";
import { type KnownProjects, openKnownProjects } from "../storage/knownProjects";
import { createSeals } from "../storage/seals";
import { message } from "./history/testTree";
import { inPlaceOf, openMovedProjects } from "./movedProjects";
import { OpenChats } from "./openChats";
import { sideRecordChannels } from "./sideRecordChannels";

/**
 * Made once and handed to each start, so a restarted host works with the same seals as the one
 * before it.
 */
const seals = createSeals();
let root: string;
let chats: OpenChats;
let known: KnownProjects;
/**
 * Awaits `allSaved` first, then builds both objects again over the same data folder, so that the
 * new ones begin with what the old ones left on disk.
 */
const start = async () => {
  await allSaved();
  known = await openKnownProjects({ dataDir: at("data"), seals, reportDamage: console.error });
  chats = new OpenChats({
    profile: "default",
    newChatMode: () => PermissionMode.AskBeforeEdits,
    seals,
    reportDamage: console.error,
    movedProjects: { path: at("data/homes.json"), known },
  });
};
/**
 * `start` uses this above its definition, which works because `start` first runs in `beforeEach`,
 * when the whole module has been evaluated.
 */
const at = (name: string) => join(root, name);
const projectAt = (name: string) => known.at(at(name));
/**
 * Sorted, since the tests compare it with the sorted ids from `makeChats` and the order of the
 * records doesn't matter to them.
 */
const idsOf = async (project: string) => (await chats.records(projectAt(project))).map(({ id }) => id).sort();

beforeEach(async () => {
  // The system's temporary folder can itself be reached through a link. The tests compare whole
  // paths, so `root` has to be the real one.
  root = await realpath(await mkdtemp(join(tmpdir(), "homes-")));
  await mkdir(at("data"));
  await mkdir(at("app"));
  await start();
});
afterEach(() => rm(root, { recursive: true, maxRetries: 10, force: true }));

/**
 * Makes two chats in `app` and returns their ids sorted, so a caller can't tell from the position
 * which is the parent. The tests find the parent by the word "wrote" in its text.
 */
async function makeChats(): Promise<string[]> {
  const [parent, child] = [randomUUID(), randomUUID()];
  await chats.settle(projectAt("app"));
  const output = join(chats.folder(projectAt("app"), child).toolOutput, "log.txt");
  await chats.writeHistory(projectAt("app"), child, [message("u1", null)], ["u1"]);
  const [asked] = [message("u1", null)];
  // Names the child twice, by its bare id and by a path to its tool output, so that a test can see
  // whether both follow when ids or folders change.
  asked.messageData = { variants: { original: { text: `${child} wrote ${output}` } } } as never;
  await chats.writeHistory(projectAt("app"), parent, [asked], ["u1"]);
  await chats.settle(projectAt("app"));
  return [parent, child].sort();
}

it("gives the chats of a copied folder ids of their own, and what names them follows", async () => {
  const ids = await makeChats();
  await cp(at("app"), at("copy"), { recursive: true });
  // The second round looks at the copy after a restart: it must still have two chats, and none may
  // have gone back to an original id.
  for (const _start of [1, 2]) {
    const copied = await idsOf("copy");
    expect(copied).toHaveLength(2);
    expect(copied.filter((id) => ids.includes(id))).toEqual([]);
    const texts = await Promise.all(
      copied.map(async (id) => JSON.stringify((await chats.history(projectAt("copy"), id)).messages)),
    );
    const text = texts.find((one) => one.includes("wrote")) as string;
    // `Promise.all` keeps the order, so an index in `texts` is also one in `copied`. If the first
    // text has "wrote", the child is `copied[1]`.
    const child = copied[texts.findIndex((one) => !one.includes("wrote"))];
    expect(text).toContain(`${child} wrote ${chats.folder(projectAt("copy"), child).toolOutput}`);
    expect(await idsOf("app")).toEqual(ids);
    await start();
  }
});

it("shows the chats of a project in which nothing can be written", async () => {
  const ids = await makeChats();
  // A folder that isn't empty takes the place of each file, so the host can neither read the file
  // nor write it, and the chats must be listed all the same.
  for (const file of ["home.json", "index.jsonl"]) {
    const path = join(at("app"), ".vantre", "chats", file);
    await rm(path);
    await mkdir(join(path, "in the way"), { recursive: true });
  }
  await start();
  expect(await idsOf("app")).toEqual(ids);
});

it("goes on with the new ids that a killed host had begun to give", async () => {
  const ids = await makeChats();
  await cp(at("app"), at("copy"), { recursive: true });
  const copied = join(at("copy"), ".vantre", "chats");
  await writeFile(join(copied, "layout.json"), JSON.stringify({ tabs: ids }));
  const [cutShort, done] = ids;
  // Opened directly rather than through `OpenChats`, so that the test can pass its own `links`.
  // Their `clearChat` throws for one chat, which breaks off the work there as a kill would.
  const movedProjects = await openMovedProjects({
    path: at("data/homes.json"),
    known,
    seal: ({ id }) => seals(id),
    reportDamage: console.error,
    links: {
      clearProject: () => {},
      clearChat: (path) => {
        if (path.includes(cutShort)) throw new Error("killed");
      },
    },
  });
  await expect(movedProjects.settle(known.at(at("copy")), copied)).rejects.toThrow("killed");
  // `settle` can reject while the other chat is still being worked on, so this waits until that
  // chat's old folder is gone.
  await expect.poll(() => existsSync(join(copied, `chat-${done}`))).toBe(false);
  // Of the two chat folders left, one still has the id that was cut short. The other one's name
  // holds the id that was newly given.
  const [half] = (await readdir(copied)).filter((name) => /^chat-/.test(name) && !name.endsWith(cutShort));
  await start();
  const now = await idsOf("copy");
  expect(now).toHaveLength(2);
  // The restarted host has to keep the id already given. Giving that chat yet another one would
  // leave it apart from whatever was already changed to the first.
  expect(now).toContain(half.slice("chat-".length));
  expect(now.filter((id) => ids.includes(id))).toEqual([]);
  const { tabs } = JSON.parse(await readFile(join(copied, "layout.json"), "utf8"));
  expect(tabs.sort()).toEqual(now);
  const said = await Promise.all(now.map((id) => chats.history(projectAt("copy"), id)));
  // Takes the id in front of "wrote", which is the child's. It must be one of the ids that the
  // copy has now, whichever of the two chats was cut short.
  const [, named] = /([\w-]+) wrote/.exec(JSON.stringify(said)) ?? [];
  expect(now).toContain(named);
});

it("leaves the chats of a moved folder who they are, and of its copy only one keeps them", async () => {
  const ids = await makeChats();
  await cp(at("app"), at("backup"), { recursive: true });
  await rename(at("app"), at("moved"));
  await start();
  // The moved folder is settled before the first one returns. From then on it holds the ids, and
  // the folder in the original place counts as the copy.
  await chats.settle(projectAt("moved"));
  expect(await idsOf("moved")).toEqual(ids);
  // The disk with the first folder comes back.
  await rename(at("backup"), at("app"));
  await start();
  await chats.settle(projectAt("app"));
  expect((await idsOf("app")).filter((id) => ids.includes(id))).toEqual([]);
  await chats.settle(projectAt("moved"));
});

it("leaves a renamed folder its chats when a copy of it is opened first", async () => {
  const ids = await makeChats();
  await cp(at("app"), at("backup"), { recursive: true });
  await rename(at("app"), at("renamed"));
  await start();
  // The backup is opened while the host hasn't yet been asked about the renamed folder. It must
  // not take the ids just because it comes first.
  await chats.settle(projectAt("backup"));
  expect((await idsOf("backup")).filter((id) => ids.includes(id))).toEqual([]);
  await start();
  await chats.settle(projectAt("renamed"));
  expect(await idsOf("renamed")).toEqual(ids);
  // A copy in the folder's old place doesn't take the chats either.
  await rename(at("renamed"), at("again"));
  await cp(at("again"), at("renamed"), { recursive: true });
  await start();
  await chats.settle(projectAt("again"));
  expect(await idsOf("again")).toEqual(ids);
  expect((await idsOf("renamed")).filter((id) => ids.includes(id))).toEqual([]);
});

it("brings a moved project's task graph along, but not into a copy", async () => {
  const [chatId] = await makeChats();
  const page = { windowId: "w", pageId: "p" };
  // Builds the channels anew for each call, since `start` replaces `chats` and `known`, and
  // channels made earlier would go on with the old ones.
  const graphOf = (project: string) =>
    sideRecordChannels(chats, known)["chat:get-dag-state"](page, at(project), chatId);
  // `testDir` is an absolute path inside the project, so the graph read after the move equals
  // `state("moved")` only if that path was changed too.
  const state = (project: string) =>
    ({ version: 1, tasks: [{ id: "a", testDir: at(`${project}/tests`) }] }) as SavedDagState;
  await sideRecordChannels(chats, known)["chat:save-dag-state"](page, at("app"), chatId, state("app"));
  await cp(at("app"), at("copy"), { recursive: true });
  // Asks in the copy under the original's chat id, which must not lead to the original's graph.
  expect(await graphOf("copy")).toBeNull();
  await rename(at("app"), at("moved"));
  await start();
  expect(await graphOf("moved")).toEqual(state("moved"));
});

// The same file is named as a plain path, a file URL and an address of the app. In the URLs the
// space becomes `%20` and "ö" becomes `%C3%B6`, so replacing the plain path alone would miss them.
// `$&` stands for the matched text in a replacement string of `String.replace`, so the new path
// has to go in literally.
it("names a moved project's pages in browser tabs where they are now, whatever their addresses encode", () => {
  const names = (folder: string) => {
    const { href, pathname } = pathToFileURL(join(folder, "a.html"));
    return JSON.stringify([join(folder, "a.html"), href, `vantre-file://local${pathname}`]);
  };
  const [from, to] = [at("My work"), at("My work/$& in Köln")];
  expect(inPlaceOf(from, to)(names(from))).toBe(names(to));
});

it("names a moved project's files where they are now, in each chat that is opened", async () => {
  const ids = await makeChats();
  const parent = async (project: string) => {
    const said = await Promise.all(
      ids.map(async (id) => (await chats.history(projectAt(project), id)).messages),
    );
    return JSON.stringify(said.find((messages) => JSON.stringify(messages).includes("wrote")));
  };
  // Moves the project twice, with a restart each time, and reads no history in between. The text
  // still holds whatever the first move left, so the final read has to arrive at `again` from
  // there.
  for (const [from, to] of [
    ["app", "moved"],
    ["moved", "again"],
  ]) {
    await rename(at(from), at(to));
    await start();
    await chats.settle(projectAt(to));
  }
  await start();
  const text = await parent("again");
  expect(text).toContain(`${at("again")}/`);
  expect(text).not.toMatch(/(app|moved)\//);
});

it("takes a moved folder with a link in its old place for moved", async () => {
  const ids = await makeChats();
  await rename(at("app"), at("moved"));
  // The old path exists again but leads to the moved folder itself. Taking it for a second folder
  // would give the chats new ids.
  await symlink(at("moved"), at("app"));
  await start();
  await chats.settle(projectAt("app"));
  expect(await idsOf("moved")).toEqual(ids);
});

it("knows one history, whatever path leads to its project", async () => {
  const [id] = await makeChats();
  await symlink(root, at("link"));
  const through = (name: string) => join(at("link"), name);
  // Adds to the branch that it's handed instead of setting a fixed one, so a write that started
  // from a stale history would drop an earlier step.
  const write = (project: string, text: string) =>
    chats.edit(known.at(project), id, (now) => ({
      ...now,
      activeBranchPath: [...now.activeBranchPath, text],
    }));
  // The three edits start together through two paths. With a separate history for each path, "b"
  // would be missing or would push out "a" and "c"; the expected order is that of the calls.
  await Promise.all([write(at("app"), "a"), write(through("app"), "b"), write(at("app"), "c")]);
  await start();
  expect((await chats.history(known.at(through("app")), id)).activeBranchPath).toEqual(["u1", "a", "b", "c"]);
  await chats.settle(known.at(through("app")));
});

it("keeps a chat's rights, and what is written to it, while its project is renamed and another takes its place", async () => {
  const [id] = await makeChats();
  const { EverythingYes, ReadOnly } = PermissionMode;
  const rights = async (name: string) => {
    const record = await chats.record(projectAt(name), id);
    return record && [record.permissionMode, record.allowedCommands];
  };
  await chats.setPermissionMode(projectAt("app"), id, EverythingYes);
  await rename(at("app"), at("renamed"));
  // The name `app` now belongs to a copy with the same chat ids, while the running host still
  // knows the project by that name. The writes below must reach `renamed`.
  await cp(at("renamed"), at("app"), { recursive: true });
  // A turn that is still running goes on under the folder's old name.
  await chats.grant(projectAt("app"), id, "bash", "npm test");
  await chats.edit(projectAt("app"), id, (now) => ({ ...now, activeBranchPath: ["u1", "late"] }));
  const all = [EverythingYes, ["npm test"]];
  expect(await rights("renamed")).toEqual(all);
  await start();
  expect(await rights("renamed")).toEqual(all);
  expect((await chats.history(projectAt("renamed"), id)).activeBranchPath).toEqual(["u1", "late"]);
  for (const copy of await idsOf("app")) {
    expect(copy).not.toBe(id);
    // The copy doesn't inherit the raised mode. Its chats have the one that `newChatMode` returns.
    expect((await chats.record(projectAt("app"), copy))?.permissionMode).toBe(PermissionMode.AskBeforeEdits);
  }

  // A mode that was lowered while the folder had another name stays low when it gets its old one back.
  await rm(at("app"), { recursive: true });
  await chats.setPermissionMode(projectAt("renamed"), id, ReadOnly);
  await rename(at("renamed"), at("app"));
  // There was no restart since the mode was lowered, so a state remembered under the name `app`
  // could still say `EverythingYes`. The granted command stays, since only the mode was changed.
  expect(await rights("app")).toEqual([ReadOnly, ["npm test"]]);
});

it("keeps a chat and its copy apart, however often their projects change places", async () => {
  const [id, other] = await makeChats();
  const steps: string[] = [];
  // Writes under the name `app` wherever the folder is at the time, and notes the step, so the
  // branch expected at the end is `u1` followed by "renamed", "again" and "back".
  const goOn = (step: string) => {
    steps.push(step);
    return chats.edit(projectAt("app"), id, (now) => ({
      ...now,
      activeBranchPath: [...now.activeBranchPath, step],
    }));
  };
  await rename(at("app"), at("renamed"));
  await cp(at("renamed"), at("app"), { recursive: true });
  await goOn("renamed");
  await rename(at("renamed"), at("again"));
  await goOn("again");
  // The project gets its first name back. The copy that had it was never opened.
  await rename(at("app"), at("copy"));
  await rename(at("again"), at("app"));
  await goOn("back");
  expect((await chats.history(projectAt("app"), id)).activeBranchPath).toEqual(["u1", ...steps]);

  await rename(at("app"), at("renamed"));
  await rename(at("copy"), at("app"));
  await chats.settle(projectAt("renamed"));
  await rename(at("renamed"), at("again"));
  // From here on the path stands for the folder that is there now, which is the copy. It must get
  // ids of its own, while the original keeps its two in `again`.
  await known.open(at("app"));
  expect((await idsOf("app")).filter((one) => [id, other].includes(one))).toEqual([]);
  expect(await idsOf("again")).toEqual([id, other]);
});

it("brings along what couldn't be written while nobody knew where the project was", async () => {
  const [id] = await makeChats();
  const goOn = (step: string) =>
    chats.edit(projectAt("app"), id, (now) => ({
      ...now,
      activeBranchPath: [...now.activeBranchPath, step],
    }));
  await goOn("before");
  await mkdir(at("elsewhere"));
  await rename(at("app"), at("elsewhere/app"));
  // The project now lies in another parent folder and the host hasn't been told, so this step has
  // to be kept until `settle` names the new place.
  await goOn("meanwhile");
  await chats.settle(projectAt("elsewhere/app"));
  await goOn("after");
  await start();
  const { activeBranchPath } = await chats.history(projectAt("elsewhere/app"), id);
  expect(activeBranchPath).toEqual(["u1", "before", "meanwhile", "after"]);
});

it("writes what was on its way to the old place where the project is now", async () => {
  const [id] = await makeChats();
  // Moves the project inside the callback, after the history was read and before the result is
  // written. The calls are synchronous because the callback returns the new history itself.
  await chats.edit(projectAt("app"), id, (now) => {
    renameSync(at("app"), at("renamed"));
    mkdirSync(at("app"));
    return { ...now, activeBranchPath: ["u1", "late"] };
  });
  expect((await chats.history(projectAt("app"), id)).revision).toBe(2);
  await start();
  expect((await chats.history(projectAt("renamed"), id)).activeBranchPath).toEqual(["u1", "late"]);
  // Nothing may be made in the empty folder that took the name, not even `.vantre`.
  expect(await readdir(at("app"))).toEqual([]);
});

it("lets go of a project whose chats were cleaned away", async () => {
  await makeChats();
  await rm(at("app/.vantre"), { recursive: true });
  // Closing must not fail although the folder it would write to is gone, and the chats must not
  // come back afterwards.
  await chats.closeProject(projectAt("app"));
  expect(await idsOf("app")).toEqual([]);
});

it("moves chats between a renamed project and the one that took its name", async () => {
  const ids = await makeChats();
  await rename(at("app"), at("renamed"));
  await mkdir(at("app"));
  // Makes the new empty folder a project of its own. Without this the name `app` could still lead
  // to the renamed one, and both ends of the move would be the same project.
  await known.open(at("app"));
  for (const [from, to] of [
    ["renamed", "app"],
    ["app", "renamed"],
  ]) {
    await chats.move(ids, projectAt(from), projectAt(to));
    expect([await idsOf(from), await idsOf(to)]).toEqual([[], ids]);
  }
});

// The host isn't restarted and is addressed as `app` throughout, even while the folder is called
// `renamed`. The step written in that time must be there when the old name returns, between the
// other two.
it("goes on with what was written while the project had another name for a time", async () => {
  const [id] = await makeChats();
  const goOn = async (step: string) => {
    await chats.edit(projectAt("app"), id, (now) => ({
      ...now,
      activeBranchPath: [...now.activeBranchPath, step],
    }));
  };
  await goOn("before");
  await rename(at("app"), at("renamed"));
  await goOn("meanwhile");
  await rename(at("renamed"), at("app"));
  await goOn("after");
  const steps = ["before", "meanwhile", "after"];
  expect((await chats.history(projectAt("app"), id)).activeBranchPath).toEqual(["u1", ...steps]);
});
