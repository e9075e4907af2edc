import { createHmac, randomBytes } from "node:crypto";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { ignoreMissing } from "./ignoreMissing";
import { patiently } from "./patiently";
import { replaceFile } from "./replaceFile";

/**
 * Some stored texts could do harm if a stranger had written them. So Vantre stores a seal with them, which can only be
 * made with Vantre's secret key. This object makes seals and checks them.
 */
export interface Seal {
  /**
   * Returns the seal for a text. `name` says what the text is, such as the name of its file. The seal doesn't fit if
   * the text is stored under another name.
   */
  make(name: string, text: string): string;
  fits(seal: unknown, name: string, text: string): boolean;
}

/** Each owner, such as a project, has seals of its own. They don't fit for any other owner. */
export type Seals = (owner: string) => Seal;

const KEY_BYTES = 32;

export async function openSeals(dataDir: string): Promise<Seals> {
  const path = join(dataDir, "seal.key");
  const stored = await patiently(() => readFile(path)).catch(ignoreMissing);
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
