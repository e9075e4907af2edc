import { createHmac, randomBytes } from "node:crypto";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { replaceFile } from "./replaceFile";

/**
 * Some stored texts could do harm if a stranger had written them. So Vantre stores a seal with them, which is made with
 * a secret key. If the seal fits the text, Vantre has written the text itself.
 */
export interface Seal {
  /** The seal fits only this text under the same name, such as the name of the file that holds it. */
  make(name: string, text: string): string;
  fits(seal: unknown, name: string, text: string): boolean;
}

/** Returns the seal of an owner, such as a project. It doesn't fit what was sealed for another owner. */
export type Seals = (owner: string) => Seal;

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

export function createSeals(key: Buffer = randomBytes(KEY_BYTES)): Seals {
  const make = (owner: string, name: string, text: string) =>
    createHmac("sha256", key)
      .update(JSON.stringify([owner, name]))
      .update(text)
      .digest("base64url");
  return (owner) => ({
    make: (name, text) => make(owner, name, text),
    fits: (seal, name, text) => seal === make(owner, name, text),
  });
}
