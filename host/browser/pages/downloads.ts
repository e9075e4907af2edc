import { constants, copyFile, mkdir, readFile, rm } from "node:fs/promises";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import type { Session } from "../../chromium/protocol";
import { withFreeName } from "../../disk/withFreeName";
import { endOfName } from "../../storage/endOfName";
import { ignoreFailure } from "./ignoreFailure";

export interface Download {
  name: string;
  path?: string;
}

/**
 * Longer file names are cut. This leaves room for a number such as " (2)", and for the folder's path, whose length
 * Windows limits too.
 */
const LONGEST_NAME_BYTES = 180;

/** Cleans a file name that a page suggested, so that the file can't leave its folder or be hidden. */
export const cleanFileName = (name: string): string =>
  endOfName(name.replace(/[\p{Cc}\p{Cf}/\\:*?"<>|]/gu, "_"), LONGEST_NAME_BYTES).replace(
    /^[. ]+|[. ]+$/g,
    "",
  ) || "file";

/**
 * Saves what the browser downloads. An unfinished download is in the folder `transfers`. When it's complete, it's
 * copied to the user's Downloads folder.
 */
export async function saveDownloads(
  browser: Session,
  transfers: string,
  maySave: (frameId: string) => boolean,
  /** Called when a download begins. Returns a function that is called when the download has ended. */
  onBegin: (frameId: string) => (download: Download) => void,
): Promise<void> {
  await rm(transfers, { recursive: true, force: true });
  await mkdir(transfers, { recursive: true });
  const begun = new Map<string, { name: string; onEnd(download: Download): void }>();
  const refused = new Set<string>();
  browser.on("Browser.downloadWillBegin", ({ guid, frameId, suggestedFilename }) => {
    begun.set(guid, { name: cleanFileName(suggestedFilename), onEnd: onBegin(frameId) });
    if (maySave(frameId)) return;
    refused.add(guid);
    ignoreFailure(browser.send("Browser.cancelDownload", { guid }));
  });
  browser.on("Browser.downloadProgress", async ({ guid, state }) => {
    const download = begun.get(guid);
    if (!download || state === "inProgress") return;
    begun.delete(guid);
    const { name, onEnd } = download;
    const file = join(transfers, guid);
    // A small download may be complete before it can be cancelled.
    const isWanted = !refused.delete(guid) && state === "completed";
    const path = isWanted ? await keep(file, name).catch(() => undefined) : undefined;
    onEnd({ name, path });
    await rm(file, { force: true });
  });
  await browser.send("Browser.setDownloadBehavior", {
    behavior: "allowAndName",
    downloadPath: transfers,
    eventsEnabled: true,
  });
}

/** On Linux, the name of this folder is in the user's language, and a file in their settings tells it. */
async function downloadsFolder(): Promise<string> {
  const settings = process.env.XDG_CONFIG_HOME || join(homedir(), ".config");
  const folders = await readFile(join(settings, "user-dirs.dirs"), "utf8").catch(() => "");
  const named = /^XDG_DOWNLOAD_DIR="(?:\$HOME\/)?(.*)"/m.exec(folders)?.[1];
  return resolve(homedir(), named ?? "Downloads");
}

async function keep(file: string, name: string): Promise<string> {
  const folder = await downloadsFolder();
  await mkdir(folder, { recursive: true });
  return withFreeName(folder, name, (path) => copyFile(file, path, constants.COPYFILE_EXCL));
}
