import { readdir, readFile, stat } from "node:fs/promises";
import { join, sep } from "node:path";
import type { AsyncZippable } from "fflate";

interface ChatArchive {
  success: boolean;
  /** the archive in base64 */
  data?: string;
  mediaExcluded?: boolean;
  error?: string;
}

/**
 * The user can attach a chat to a problem report. Vantre's window refuses a report with a larger attachment.
 */
const MAX_ARCHIVE_BYTES = 4 * 1024 * 1024;

/** Packs a chat into a zip archive, without its pictures and recordings if they are too large. */
export async function zipChat(
  chatFolder: string,
  withoutSecrets: (text: string) => string,
): Promise<ChatArchive> {
  const files = await listFiles(chatFolder);
  const media = files.filter(({ name }) => name.startsWith("media/"));
  const others = files.filter((file) => !media.includes(file));
  // Pictures and recordings hardly shrink in an archive. They may fill half of it, so that the rest of the
  // chat fits in too.
  const mediaExcluded = media.reduce((sum, { size }) => sum + size, 0) > MAX_ARCHIVE_BYTES / 2;
  const archive = await zipFiles(mediaExcluded ? others : files, withoutSecrets);
  if (archive.length > MAX_ARCHIVE_BYTES)
    return { success: false, error: "This chat is too large to attach to a report." };
  return { success: true, data: Buffer.from(archive).toString("base64"), mediaExcluded };
}

interface ArchivedFile {
  name: string;
  path: string;
  size: number;
}

async function listFiles(folder: string): Promise<ArchivedFile[]> {
  const files: ArchivedFile[] = [];
  for (const name of await readdir(folder, { recursive: true })) {
    const path = join(folder, name);
    const found = await stat(path);
    if (found.isFile()) files.push({ name: name.split(sep).join("/"), path, size: found.size });
  }
  return files;
}

async function zipFiles(
  files: ArchivedFile[],
  withoutSecrets: (text: string) => string,
): Promise<Uint8Array> {
  const contents: AsyncZippable = {};
  for (const { name, path } of files) {
    // "latin1" keeps every byte, even of files that aren't text.
    const clean = withoutSecrets(await readFile(path, "latin1"));
    contents[name] = Buffer.from(clean, "latin1");
  }
  const { zip } = await import("fflate");
  return new Promise((resolve, reject) =>
    zip(contents, (error, archive) => (error ? reject(error) : resolve(archive))),
  );
}
