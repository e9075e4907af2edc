import { createHash } from "node:crypto";
import { readFile, stat } from "node:fs/promises";
import { openToRead } from "../disk/readFile";
import { LARGEST_SHOWN_BYTES, nameContent, type ReviewText, reviewTextOf } from "./reviewText";

/**
 * The content of a file as it's needed for the review, in which the user looks through the changes that agents have
 * made to files.
 */
export interface Content extends ReviewText {
  /** hash of the file's bytes */
  hash: string;
  mode: number;
}

export async function readContent(path: string): Promise<Content | null> {
  try {
    const stats = await stat(path);
    // If a folder or a device is in the file's place, the file itself is gone.
    if (!stats.isFile()) return null;
    const { size } = stats;
    const permissions = stats.mode & 0o7777;
    if (size > LARGEST_SHOWN_BYTES) {
      const hash = await hashOf(path);
      return { ...nameContent("Large file", size, hash), hash, mode: permissions };
    }
    const bytes = await readFile(path);
    const hash = createHash("sha256").update(bytes).digest("hex");
    return { ...reviewTextOf(bytes, hash), hash, mode: permissions };
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    if (code === "ENOENT" || code === "ENOTDIR") return null;
    // The reason is shown instead of the file's text. If this function threw the error, the review couldn't show any
    // other file either.
    return { text: `${message}\n`, isExact: false, hash: `unreadable ${code}`, mode: 0 };
  }
}

async function hashOf(path: string): Promise<string> {
  const hash = createHash("sha256");
  for await (const chunk of (await openToRead(path)).createReadStream()) hash.update(chunk);
  return hash.digest("hex");
}
