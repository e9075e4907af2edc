/*
 * Reads and checks the manifest of an unpacked app, asking the disk whether the files that it
 * names exist.
 */
import { statSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { MANIFEST_FILE, type Manifest, readManifest } from "./manifest";

export const readAppFolder = async (folder: string): Promise<Manifest> =>
  readManifest(
    await readFile(join(folder, MANIFEST_FILE), "utf8"),
    (path) => statSync(join(folder, path), { throwIfNoEntry: false })?.isFile() ?? false,
  );
