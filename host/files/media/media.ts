import { randomUUID } from "node:crypto";
import { copyFile, readFile, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Readable } from "node:stream";
import type { SavedMedia } from "../../../contract";
import { isFileName } from "../../chats/chatFolder";
import type { Chats } from "../../chats/chats";
import { makeFolder } from "../../chats/makeFolder";
import type { Threads } from "../../threads/threads";

/** What the user attaches to a chat, in the chat's own media folder. */
export interface Media {
  saveFile(project: string, chatId: string, source: string, name: string, type: string): Promise<SavedMedia>;
  saveBytes(
    project: string,
    chatId: string,
    bytes: Uint8Array | Readable,
    name: string,
    type: string,
  ): Promise<SavedMedia>;
  readBase64(project: string, chatId: string, mediaRef: string): Promise<string>;
  /** one that isn't there any more counts as deleted */
  delete(project: string, chatId: string, mediaRef: string): Promise<void>;
}

/** No provider takes these. */
const CONVERTED = /^image\/(?:x-ms-)?(?:bmp|tiff)$/i;

export function createMedia(chats: Pick<Chats, "folder">, threads: Threads): Media {
  const pathOf = (project: string, chatId: string, mediaRef: string) => {
    if (!isFileName(mediaRef)) throw new Error(`"${mediaRef}" can't name a media file.`);
    return join(chats.folder(project, chatId).media, mediaRef);
  };

  async function save(
    [project, chatId]: [string, string],
    name: string,
    fileType: string,
    write: (path: string) => Promise<void>,
  ): Promise<SavedMedia> {
    const mediaRef = newMediaRef(name);
    await makeFolder(chats.folder(project, chatId).media);
    const path = pathOf(project, chatId, mediaRef);
    try {
      await write(path);
    } catch (error) {
      await rm(path, { force: true });
      throw error;
    }
    if (CONVERTED.test(fileType)) {
      const png = await threads.run("toPng", path).finally(() => rm(path, { force: true }));
      const pngName = `${baseName(name).replace(/\.[^.]*$/, "")}.png`;
      return save([project, chatId], pngName, "image/png", (target) => writeFile(target, png));
    }
    return { name: baseName(name), fileType, fileSize: (await stat(path)).size, mediaRef };
  }

  return {
    saveFile: (project, chatId, source, name, type) =>
      save([project, chatId], name, type, (path) => copyFile(source, path)),
    saveBytes: (project, chatId, bytes, name, type) =>
      save([project, chatId], name, type, (path) => writeFile(path, bytes)),
    readBase64: async (project, chatId, mediaRef) =>
      (await readFile(pathOf(project, chatId, mediaRef))).toString("base64"),
    delete: (project, chatId, mediaRef) => rm(pathOf(project, chatId, mediaRef), { force: true }),
  };
}

const baseName = (name: string) => name.split(/[/\\]/).at(-1) || "file";

/** New for every save, since removing an attachment deletes its file. The end of the name keeps its type. */
const newMediaRef = (name: string) =>
  `${randomUUID().slice(0, 13)}-${baseName(name)
    .replace(/[^A-Za-z0-9._-]+/g, "_")
    .slice(-60)}`;
