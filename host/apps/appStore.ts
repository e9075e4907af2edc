/**
 * Keeps track of the user's apps. An app is installed from a package, or its folder is put into
 * `apps/local/`. Two different apps can have the same id, since it's their authors who choose it. So the
 * store remembers which app the data under an id belongs to, and no other app gets these data.
 */

import { createHash, randomInt, randomUUID } from "node:crypto";
import { mkdir, readdir, realpath, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { hostText } from "../../contract";
import { isFolder } from "../disk/readFile";
import type { ServerTool } from "../mcp/client/session";
import { createSaver } from "../storage/createSaver";
import { readRecordFile } from "../storage/readRecordFile";
import { rename } from "../storage/rename";
import type { Fields } from "../storage/shapes";
import type { Manifest } from "./package/manifest";
import { readAppFolder } from "./package/readAppFolder";

interface Installation {
  /** the name of the folder in `installed/<id>/` that contains the app's files */
  number: number;
  /** the manifest that the user agreed to, even if the app's folder now contains another one */
  manifest: Manifest;
  addedAt: number;
}

/** The app that owns the data stored under an id. `publisher` is "" if the app names none. */
export interface Owner {
  publisher: string;
  name: string;
  version: string;
}

/** What is stored for an app's id, even after the app is uninstalled. */
interface AppState {
  /** the secret first part of the app's web address, `<label>.localhost` */
  label: string;
  owner?: Owner;
  disabled?: boolean;
  installation?: Installation;
  /** the tools that the app's server offered when it last ran */
  tools?: ServerTool[];
}

/** The files of an uninstalled app, or the data of an app whose id another app has taken. */
interface TrashEntry {
  appId: string;
  at: number;
  /** missing if this entry is for an app's data */
  installation?: Installation;
  /** the removed app's label; if `AppState.label` differs now, another app has taken the id */
  label: string;
  /**
   * maps the name of each of the app's routines (tasks that an agent does at set times) to whether it was
   * switched on
   */
  switches?: Record<string, boolean>;
}

export interface App {
  id: string;
  manifest: Manifest;
  dir: string;
  dataDir: string;
  isLocal: boolean;
  addedAt: number;
  state: AppState;
}

export type AppStore = Awaited<ReturnType<typeof openAppStore>>;

const INSTALLATION: Fields = { number: "number", manifest: { id: "string", name: "string" } };
const STORED: Fields = {
  apps: { "*": { label: "string", "installation?": INSTALLATION, "tools?": [{ name: "string" }] } },
  trash: { "*": { appId: "string", at: "number", "installation?": INSTALLATION } },
};

const TRASH_MS = 30 * 24 * 3600_000;
const LABEL_CHARS = "abcdefghijklmnopqrstuvwxyz0123456789";

export const newLabel = (): string =>
  Array.from({ length: 26 }, () => LABEL_CHARS[randomInt(LABEL_CHARS.length)]).join("");
/**
 * Returns the id under which the user's consent to an app's tools is stored. Another app with the same `appId` has
 * another label, and so another id.
 */
export const appServerId = (appId: string, label = ""): string =>
  `app ${appId} ${label && createHash("sha256").update(label).digest("hex")}`;

export const ownerOf = ({ name, version, detail }: Manifest): Owner => ({
  publisher: detail.publisher?.name ?? "",
  name,
  version,
});
export const removeFolder = (path: string): Promise<void> => rm(path, { recursive: true, force: true });
const namesIn = (folder: string) => readdir(folder).catch((): string[] => []);

export async function openAppStore(dataDir: string, reportDamage: (what: string) => void) {
  const root = join(await realpath(dataDir), "apps");
  const file = join(root, "apps.json");
  const stored = (await readRecordFile(file, reportDamage, STORED)) as {
    apps?: Record<string, AppState>;
    trash?: Record<string, TrashEntry>;
  };
  const states = new Map(Object.entries(stored.apps ?? {}));
  const trash = new Map(Object.entries(stored.trash ?? {}));
  const save = createSaver(file, () =>
    JSON.stringify({ apps: Object.fromEntries(states), trash: Object.fromEntries(trash) }, null, 2),
  );
  let locals = new Map<string, Pick<App, "manifest" | "dir" | "addedAt">>();
  let faulty: { name: string; dir: string; error: string }[] = [];

  const folders = {
    root,
    data: (id: string) => join(root, "data", id),
    installed: (id: string, number: number) => join(root, "installed", id, String(number)),
    trash: (trashId: string) => join(root, "trash", trashId),
  };

  /** Returns the app with this id. An app in `apps/local/` is preferred to an installed one. */
  function get(id: string): App | undefined {
    const state = states.get(id);
    const installed = state?.installation && {
      ...state.installation,
      dir: folders.installed(id, state.installation.number),
    };
    const source = locals.get(id) ?? installed;
    return state && source && { ...source, id, state, dataDir: folders.data(id), isLocal: locals.has(id) };
  }

  async function readLocalCopies(): Promise<void> {
    const found: typeof locals = new Map();
    const faults: typeof faulty = [];
    for (const name of (await namesIn(join(root, "local"))).sort()) {
      const path = join(root, "local", name);
      if (name.startsWith(".") || !(await isFolder(path))) continue;
      try {
        const dir = await realpath(path);
        const manifest = await readAppFolder(dir);
        if (found.has(manifest.id)) throw new Error(`Another local copy has the id "${manifest.id}".`);
        found.set(manifest.id, { manifest, dir, addedAt: (await stat(dir)).birthtimeMs });
      } catch (error) {
        faults.push({ name, dir: path, error: (error as Error).message });
      }
    }
    [locals, faulty] = [found, faults];
    let isChanged = false;
    for (const [id, { manifest }] of found) {
      const state = states.get(id) ?? { label: newLabel() };
      const owner = ownerOf(manifest);
      if (state.installation || isDeepStrictEqual(state.owner, owner)) continue;
      // Notes which app the data under this id belongs to. This must be known even after the app's folder is deleted.
      states.set(id, Object.assign(state, { owner }));
      isChanged = true;
    }
    if (isChanged) await save();
  }

  /**
   * Moves an app's data to the trash, since another app takes its id. The trash entry is saved first, so that a crash
   * can't lose the data.
   */
  async function putDataAside(appId: string, label: string): Promise<void> {
    const trashId = randomUUID();
    trash.set(trashId, { appId, at: Date.now(), label });
    await save();
    await mkdir(folders.trash(trashId), { recursive: true });
    await rename(folders.data(appId), join(folders.trash(trashId), "data"));
  }

  /** Undoes `putDataAside` if the app that was to take the id wasn't installed after all. */
  async function giveBackData(): Promise<void> {
    for (const [trashId, { appId, label, installation }] of trash) {
      if (installation || states.get(appId)?.label !== label) continue;
      const data = join(folders.trash(trashId), "data");
      if (await isFolder(data)) await rename(data, folders.data(appId));
      trash.delete(trashId);
    }
  }

  /** Removes old trash, and files that a crash left behind. */
  async function tidy(): Promise<void> {
    await giveBackData();
    await removeFolder(join(root, "incoming"));
    // Folders of unlisted apps are kept, since a damaged `apps.json` may have lost their entries.
    for (const [id, { installation }] of states)
      for (const name of await namesIn(join(root, "installed", id)))
        if (name !== String(installation?.number)) await removeFolder(join(root, "installed", id, name));
    for (const [trashId, { at }] of trash) {
      if (Date.now() - at < TRASH_MS) continue;
      await removeFolder(folders.trash(trashId));
      trash.delete(trashId);
      await save();
    }
  }

  await Promise.all([
    tidy().catch((error) => reportDamage(hostText("appFilesLeft", { reason: error.message }))),
    readLocalCopies(),
  ]);
  const all = (): App[] =>
    [...states.keys()].flatMap((id) => get(id) ?? []).sort((a, b) => b.addedAt - a.addedAt);
  return {
    folders,
    states,
    trash,
    save,
    get,
    /** newest first */
    all,
    readLocalCopies,
    putDataAside,
    giveBackData,
    /** the apps in `apps/local/` that can't be opened, each with the reason */
    faulty: () => faulty,
    appState: (id: string): "enabled" | "disabled" | null => {
      const app = get(id);
      return app ? (app.state.disabled ? "disabled" : "enabled") : null;
    },
  };
}
