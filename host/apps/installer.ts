import { randomUUID } from "node:crypto";
import { copyFile, cp, mkdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import compareVersions from "semver/functions/compare.js";
import {
  type AppInstallKind,
  type AppInstallOptions,
  type AppPackageInfo,
  type AppUpdate,
  hostText,
} from "../../contract";
import type { McpRules } from "../agent/permissions/mcpRules";
import { createQueues } from "../async/inOrder";
import { isFolder } from "../disk/readFile";
import { rename } from "../storage/rename";
import type { AppRoutines } from "./appRoutines";
import { type AppStore, appServerId, newLabel, type Owner, ownerOf, removeFolder } from "./appStore";
import { inspectPackage, unpack } from "./package/appPackage";
import type { Manifest } from "./package/manifest";
import type { AppServers } from "./server/appServers";

export interface InstallerNeeds {
  store: AppStore;
  servers: AppServers;
  appRoutines: AppRoutines;
  mcpRules: Pick<McpRules, "forgetServers">;
  /** throws if the manifest asks for access that no app may have */
  checkAccess(manifest: Manifest): Promise<void>;
  changed(): void;
}

const isSamePublisher = (owner: Owner, manifest: Manifest) => owner.publisher === ownerOf(manifest).publisher;
/** Two apps can have the same id. If they name no publisher, only their names tell them apart. */
const isAppOf = (owner: Owner, manifest: Manifest) =>
  isSamePublisher(owner, manifest) && (owner.publisher !== "" || owner.name === manifest.name);

/** Lists the rights that an app asks for. By installing the app, the user has allowed them. */
function accessOf({ routines, detail: { capabilities, networkDomains } }: Manifest): string[] {
  const { notifications, ...lists } = {
    ...capabilities,
    networkDomains,
    routines: routines.map(({ name }) => name),
    unasked: routines.flatMap(({ name, permissionMode }) => (permissionMode === "all" ? name : [])),
  };
  const listed = Object.entries(lists).flatMap(([kind, names]) => names.map((name) => `${kind}:${name}`));
  return notifications ? [...listed, "notifications"] : listed;
}

async function move(from: string, to: string): Promise<void> {
  await mkdir(dirname(to), { recursive: true });
  await rename(from, to);
}

/** Installs, updates and removes apps. Error messages are shown to the user. */
export function createInstaller(needs: InstallerNeeds) {
  const { store, servers, appRoutines, mcpRules, checkAccess, changed } = needs;
  const { folders, states, trash } = store;
  const inOrder = createQueues();
  /** For each package file that the user has seen a preview of: the file's path, and the hash of its content. */
  const previewed = new Map<string, string>();

  const change = <Result>(id: string, work: () => Promise<Result>) => inOrder(id, work).finally(changed);

  async function kindOf(manifest: Manifest): Promise<AppInstallKind> {
    const { id, version } = manifest;
    const { owner, installation } = states.get(id) ?? {};
    const isShadowed = store.get(id)?.isLocal;
    if (owner && !isAppOf(owner, manifest)) {
      // A different app, which lies in `apps/local/`, has the same id. The installation would move the data of that app
      // to the trash.
      if (isShadowed) throw new Error(hostText("appLocalCopyInTheWay", { name: owner.name, id }));
      if (installation || (await isFolder(folders.data(id)))) return "id-collision";
    }
    const order = installation && compareVersions(version, installation.manifest.version);
    if (order === -1) return "downgrade";
    if (isShadowed) return "shadowed";
    return order === undefined ? "new" : order === 1 ? "upgrade" : "reinstall";
  }

  /**
   * Copies the package, checks the copy, and calls `work` to install it. The original file isn't used after that, since
   * it could change between the check and the installation.
   */
  async function withPackage<Result>(
    path: string,
    work: (manifest: Manifest, hash: string, place: (isUpdate?: boolean) => Promise<void>) => Promise<Result>,
  ): Promise<Result> {
    const stage = join(folders.root, "incoming", randomUUID());
    const copy = join(stage, "package");
    await mkdir(stage, { recursive: true });
    try {
      await copyFile(path, copy);
      const { manifest, hash } = await inspectPackage(copy);
      await checkAccess(manifest);
      await store.readLocalCopies();
      return await change(manifest.id, () =>
        work(manifest, hash, (isUpdate) => place(manifest, copy, stage, isUpdate)),
      );
    } finally {
      await removeFolder(stage);
    }
  }

  /**
   * Installs a package, which replaces an installed app with the same id. `isUpdate` means that the package is a newer
   * version of that app, even if their names differ.
   */
  async function place(manifest: Manifest, file: string, stage: string, isUpdate = false): Promise<void> {
    const { id } = manifest;
    const before = states.get(id);
    const old = before?.installation;
    const isSameApp = before && (isUpdate || !before.owner || isAppOf(before.owner, manifest));
    const files = join(stage, "files");
    await unpack(file, files);
    if (old) await servers.tryOut({ manifest, dir: files, dataDir: join(stage, "data") });
    const number = (old?.number ?? 0) + 1;
    await removeFolder(folders.installed(id, number));
    await move(files, folders.installed(id, number));

    await servers.whileStopped(id, async () => {
      if (before && !isSameApp) {
        if (await isFolder(folders.data(id))) await store.putDataAside(id, before.label);
        await appRoutines.removeAll(id);
      }
      states.set(id, {
        label: isSameApp ? before.label : newLabel(),
        owner: ownerOf(manifest),
        disabled: isSameApp && store.get(id) ? before.disabled : false,
        installation: { number, manifest, addedAt: (isSameApp && old?.addedAt) || Date.now() },
      });
      await saveOrPutBack(id, before);
    });
    if (old) await removeFolder(folders.installed(id, old.number));
    await appRoutines.follow(id);
  }

  async function saveOrPutBack(id: string, before: ReturnType<typeof states.get>): Promise<void> {
    try {
      await store.save();
    } catch (error) {
      if (before) states.set(id, before);
      else states.delete(id);
      await store.giveBackData();
      throw error;
    }
  }

  return {
    async preview(path: string): Promise<AppPackageInfo> {
      const { manifest, hash } = await inspectPackage(path);
      await Promise.all([checkAccess(manifest), store.readLocalCopies()]);
      previewed.set(path, hash);
      const { id: appId, name, version, detail } = manifest;
      const install = {
        kind: await kindOf(manifest),
        existing: states.get(appId)?.owner,
        incoming: { name, version, publisher: detail.publisher?.name },
        dataDirExists: await isFolder(folders.data(appId)),
      };
      return {
        appId,
        name,
        version,
        capabilities: detail.capabilities,
        networkDomains: detail.networkDomains,
        install,
      };
    },

    install: (path: string, options: AppInstallOptions) =>
      withPackage(path, async (manifest, hash, place) => {
        if (previewed.get(path) !== hash) throw new Error(hostText("appFileChanged"));
        const kind = await kindOf(manifest);
        if (kind === "id-collision" && !options.replaceDifferentApp)
          throw new Error(`A different app has the id "${manifest.id}".`);
        if (kind === "downgrade" && !options.downgrade) throw new Error("A newer version is installed.");
        await place();
      }),

    /**
     * Updates are installed without asking the user. So an update is refused if it needs access that the user hasn't
     * allowed yet.
     */
    update: (id: string, path: string) =>
      withPackage(path, async (manifest, _hash, place): Promise<AppUpdate> => {
        const installed = states.get(id)?.installation?.manifest;
        if (!installed || manifest.id !== id || !isSamePublisher(ownerOf(installed), manifest))
          throw new Error(hostText("appUpdateIsOther"));
        if (compareVersions(manifest.version, installed.version) <= 0)
          return { updated: false, installedVersion: installed.version };
        if (accessOf(manifest).some((access) => !accessOf(installed).includes(access)))
          throw new Error(hostText("appUpdateWantsMore"));
        await place(true);
        return { updated: true, version: manifest.version };
      }),

    /** Uninstalls an app, but keeps its data. */
    uninstall: (id: string) =>
      change(id, async () => {
        const state = states.get(id);
        if (!state?.installation) throw new Error(`No app "${id}" is installed.`);
        const { installation, label } = state;
        const trashId = randomUUID();
        const files = folders.installed(id, installation.number);
        await cp(files, join(folders.trash(trashId), "files"), { recursive: true });
        await servers.whileStopped(id, () => {
          trash.set(trashId, {
            appId: id,
            at: Date.now(),
            installation,
            label,
            switches: appRoutines.switchesOf(id),
          });
          states.set(id, { ...state, installation: undefined });
          return saveOrPutBack(id, state);
        });
        await removeFolder(dirname(files));
        await appRoutines.follow(id);
        await mcpRules.forgetServers(appServerId(id));
        return { trashId };
      }),

    async restore(trashId: string): Promise<void> {
      const { appId: id, installation, label, switches } = trash.get(trashId) ?? {};
      if (!id || !installation) throw new Error(hostText("appNotInTrash"));
      await change(id, async () => {
        const state = states.get(id);
        if (!state || state.installation || state.label !== label)
          throw new Error(hostText("appIdTaken", { id }));
        await cp(join(folders.trash(trashId), "files"), folders.installed(id, installation.number), {
          recursive: true,
        });
        states.set(id, { ...state, installation });
        trash.delete(trashId);
        await saveOrPutBack(id, state);
        await removeFolder(folders.trash(trashId));
        await appRoutines.follow(id, switches);
      });
    },
  };
}
