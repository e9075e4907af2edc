import { createHmac, randomBytes } from "node:crypto";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { realFolder } from "./realFolder";
import { replaceFile } from "./replaceFile";

/**
 * Vouches for what is stored in a project's folder, where anybody could have put it. Store the seal beside
 * the text; when it's read, make the seal again and compare. It fits only for this user, in this folder
 * and under this name: a clone or a copy has none.
 */
export type Seal = (name: string, text: string) => string;

/** The seal of a project; with `wasThere`, of one that has been in this folder, whatever the path leads to now. */
export type Seals = (project: string, wasThere?: boolean) => Seal;

const KEY_BYTES = 32;

export async function openSeals(dataDir: string): Promise<Seals> {
  const path = join(dataDir, "seal.key");
  const stored = await readFile(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== "ENOENT") throw error;
  });
  if (stored?.length === KEY_BYTES) return createSeals(stored);
  const key = randomBytes(KEY_BYTES);
  await replaceFile(path, key, { mode: 0o600, flush: true });
  return createSeals(key);
}

export const createSeals =
  (key: Buffer = randomBytes(KEY_BYTES)): Seals =>
  (project, wasThere) => {
    let place = wasThere ? project : undefined;
    return (name, text) => {
      place ??= realFolder(project);
      return createHmac("sha256", key)
        .update(JSON.stringify([place, name]))
        .update(text)
        .digest("base64url");
    };
  };
