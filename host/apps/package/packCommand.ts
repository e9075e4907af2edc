/*
 * Zips an app's folder in memory, writes the package and reads it back with `inspectPackage`,
 * which also supplies the warnings. Standard output gets only the package's path, while warnings
 * and errors go to standard error.
 */
import { readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { zipSync } from "fflate";
import { inspectPackage } from "./appPackage";
import { readAppFolder } from "./readAppFolder";

/** Reads an app's files, except hidden ones such as `.env` and `.git`. */
async function collect(folder: string, prefix = ""): Promise<[name: string, content: Uint8Array][]> {
  const files: [string, Uint8Array][] = [];
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const [path, name] = [join(folder, entry.name), prefix + entry.name];
    // Skips packages as well, since an earlier result may lie in this folder and would be packed
    // into the next one.
    if (entry.name.startsWith(".") || entry.name.endsWith(".vtr")) continue;
    // Names in the zip are joined with "/" on every system, unlike `path`.
    if (entry.isDirectory()) files.push(...(await collect(path, `${name}/`)));
    else if (entry.isFile()) files.push([name, await readFile(path)]);
    else throw new Error(`${name} is a link or a device, which a package can't hold.`);
  }
  return files;
}

/**
 * Packs an app's folder into one file. Agents run this program from their shell, with the command `$VANTRE_APP_PACK`.
 */
async function pack(folder?: string, out?: string): Promise<void> {
  if (!folder) throw new Error('Usage: "$VANTRE_APP_PACK" <folder> [out.vtr]');
  // A faulty manifest throws here, before anything is written.
  const { id, version } = await readAppFolder(folder);
  const target = resolve(out ?? `${id}-${version}.vtr`);
  await writeFile(target, zipSync(Object.fromEntries(await collect(folder))));
  // Removes a package that fails the checks.
  const { manifest } = await inspectPackage(target).catch(async (error) => {
    await rm(target);
    throw error;
  });
  for (const warning of manifest.warnings) console.error(`Warning: ${warning}`);
  console.log(target);
}

pack(process.argv[2], process.argv[3]).catch((error) => {
  console.error(error.message);
  process.exitCode = 1;
});
