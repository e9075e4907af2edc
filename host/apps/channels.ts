/*
 * Answers the window's requests about apps, from choosing a package file to installing, opening
 * and removing one. The handlers hold little logic: they pass the work to `apps`, and those that
 * deal with packages first await `apps.installer()`, which loads its code on first use. Where the
 * window should show why something failed, the rejection is turned into a plain value that carries
 * the message.
 */
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import type { AppResult, FileChoice } from "../../contract";
import type { RequestHandlers } from "../channels";
import { ignore } from "../channels/refuse";
import { MADE_HERE } from "../disk/documents";
import type { FolderPicker } from "../files/folderPicker/folderPicker";
import type { WindowProjects } from "../windows/windowProjects";
import type { Apps } from "./openApps";

/**
 * `{ url }` becomes `{ ok: true, url }`, and an error becomes `{ ok: false, error: message }`. The
 * data is spread after `ok`, so it must not have a field of that name.
 */
const resultOf = <Data extends object>(work: Promise<Data>): Promise<AppResult<Data>> =>
  work.then(
    (data) => ({ ok: true as const, ...data }),
    ({ message }: Error) => ({ ok: false as const, error: message }),
  );
const nothing = () => ({});

interface Services {
  apps: Apps;
  picker: FolderPicker;
  projects: Pick<WindowProjects, "of">;
}

const PACKAGE = { extension: ".vtr" };

/** If agents have made apps for this project, the file picker opens in the hidden folder where these apps lie. */
async function findMadeApps(project: string | null): Promise<FileChoice> {
  const folder = join(project ?? "", MADE_HERE);
  // Without a project no folder is read, and an unreadable or absent one counts as empty. The
  // picker then gets only the extension.
  const names = project ? await readdir(folder).catch(() => []) : [];
  return names.some((name) => name.endsWith(PACKAGE.extension)) ? { ...PACKAGE, folder } : PACKAGE;
}

export function appsChannels({ apps, picker, projects }: Services) {
  // `apps:health` reports a rejection as not ready, which includes asking about a disabled or
  // unknown app.
  const requests = {
    "apps:list": () => apps.list(),
    "apps:pickVtr": async (caller) =>
      (await picker.pickFiles(caller, await findMadeApps(projects.of(caller.windowId)?.folder ?? null)))[0] ??
      null,
    "apps:previewVtr": async (_caller, path) =>
      (await apps.installer()).preview(path).catch(({ message }: Error) => ({ error: message })),
    "apps:installVtr": async (_caller, path, options) =>
      resultOf((await apps.installer()).install(path, options ?? {}).then(nothing)),
    "apps:updateFromVtr": async (_caller, id, path) => resultOf((await apps.installer()).update(id, path)),
    "apps:uninstall": async (_caller, id) => resultOf((await apps.installer()).uninstall(id)),
    "apps:restoreApp": async (_caller, trashId) =>
      resultOf((await apps.installer()).restore(trashId).then(nothing)),
    "apps:setEnabled": (_caller, id, enabled) => apps.setEnabled(id, enabled),
    "apps:resolveUrl": (_caller, id) => resultOf(apps.resolveUrl(id).then((url) => ({ url }))),
    "apps:health": async (_caller, id) => ({ ready: await apps.isHealthy(id).catch(() => false) }),
    "apps:releaseServer": (_caller, id) => apps.release(id),
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: ignore([]) };
}
