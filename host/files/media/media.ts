import { randomUUID } from "node:crypto";
import { copyFile, readFile, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Readable } from "node:stream";
import type { PictureProblem, SavedMedia } from "../../../contract";
import { isFileName } from "../../chats/chatFolder";
import type { Chats } from "../../chats/chats";
import { makeFolder } from "../../chats/makeFolder";
import type { Project } from "../../storage/knownProjects";
import type { Threads } from "../../threads/threads";
import { fileTasks } from "../threadTasks";

type Bytes = Uint8Array | Readable;

/**
 * Stores the files that belong to a chat, such as the user's attachments. Each file gets a unique name, its `mediaRef`.
 */
export interface Media {
  /** Stores a file, given by path or content. A picture is converted to a format that models accept, or refused. */
  attach(
    project: Project,
    chatId: string,
    source: string | Bytes,
    name: string,
    type: string,
  ): Promise<SavedMedia | PictureProblem>;
  /** stores a file that the host has made, without converting it */
  saveBytes(project: Project, chatId: string, bytes: Bytes, name: string, type: string): Promise<SavedMedia>;
  readBase64(project: Project, chatId: string, mediaRef: string): Promise<string>;
  isSame(project: Project, chatId: string, mediaRef: string, otherRef: string): Promise<boolean>;
  delete(project: Project, chatId: string, mediaRef: string): Promise<void>;
}

export function createMedia(chats: Pick<Chats, "folder">, threads: Threads): Media {
  const pathOf = (project: Project, chatId: string, mediaRef: string) => {
    if (!isFileName(mediaRef)) throw new Error(`"${mediaRef}" can't name a media file.`);
    return join(chats.folder(project, chatId).media, mediaRef);
  };

  async function save(
    project: Project,
    chatId: string,
    source: string | Bytes,
    name: string,
    fileType: string,
  ): Promise<SavedMedia> {
    const mediaRef = newMediaRef(name);
    await makeFolder(chats.folder(project, chatId).media);
    const path = pathOf(project, chatId, mediaRef);
    try {
      await (typeof source === "string" ? copyFile(source, path) : writeFile(path, source));
      return { name: baseName(name), fileType, fileSize: (await stat(path)).size, mediaRef };
    } catch (error) {
      await rm(path, { force: true });
      throw error;
    }
  }

  return {
    async attach(project, chatId, source, name, type) {
      const saved = await save(project, chatId, source, name, type);
      if (!type.startsWith("image/")) return saved;
      const path = pathOf(project, chatId, saved.mediaRef);
      // Some damaged pictures crash the library that reads them. They count as unreadable.
      const pictures = await threads.run(fileTasks.preparePicture, path).catch(() => "unreadable" as const);
      await rm(path, { force: true });
      if (typeof pictures === "string") return pictures;
      const [first, ...further] = await Promise.all(
        pictures.map(({ bytes, type: kind }, index) => {
          const number = pictures.length > 1 ? index + 1 : undefined;
          return save(project, chatId, bytes, nameFor(saved.name, kind, number), kind);
        }),
      );
      return further.length > 0 ? { ...first, further } : first;
    },
    saveBytes: save,
    readBase64: async (project, chatId, mediaRef) =>
      (await readFile(pathOf(project, chatId, mediaRef))).toString("base64"),
    async isSame(project, chatId, ...refs) {
      const paths = refs.map((ref) => pathOf(project, chatId, ref));
      const [one, other] = await Promise.all(paths.map((path) => readFile(path)));
      return one.equals(other);
    },
    delete: (project, chatId, mediaRef) => rm(pathOf(project, chatId, mediaRef), { force: true }),
  };
}

const baseName = (name: string) => name.split(/[/\\]/).at(-1) || "file";

const ENDINGS = { "image/png": /\.png$/i, "image/jpeg": /\.jpe?g$/i };

/** The name for a picture of this type. A very tall picture is stored as several pieces, which are numbered. */
function nameFor(name: string, type: keyof typeof ENDINGS, number?: number): string {
  const [ending] = name.match(ENDINGS[type]) ?? [type === "image/png" ? ".png" : ".jpg"];
  return `${name.replace(/\.[^.]*$/, "")}${number ? `-${number}` : ""}${ending}`;
}

/**
 * Keeps the file's own name, which the user sees in lists, except for what some system forbids in names, and for special
 * spaces and accents, which a model would write as the usual ones and so not find the file.
 */
const newMediaRef = (name: string) => {
  const plain = baseName(name).normalize("NFC").replace(/\s/g, " ");
  const letters = [...plain.replace(/[<>:"|?*\p{Cc}]+/gu, "_")];
  return `${randomUUID().slice(0, 13)}-${letters.slice(-60).join("").trim()}`;
};
