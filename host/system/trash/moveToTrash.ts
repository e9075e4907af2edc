import { cp, lstat, mkdir, open, rm, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, join } from "node:path";
import { recordWrite } from "../../disk/ownWrites";
import { endOfName } from "../../storage/endOfName";
import { rename } from "../../storage/rename";
import { feedProgram, powershell } from "../pipeProgram";

/**
 * File names can have 255 bytes. This leaves room for a number and the ending ".trashinfo". A file with that
 * ending notes where a deleted file was.
 */
const LONGEST_NAME_BYTES = 240;

/**
 * A PowerShell script that reads paths from its input, one on each line, and moves these files and folders to the
 * recycle bin. It leaves out those on removable and network drives, where Windows would delete them for good.
 */
const RECYCLE = [
  "Add-Type -AssemblyName Microsoft.VisualBasic",
  // `AllDialogs` lets Windows ask before it deletes a file that is too large for the recycle bin.
  "$how = 'AllDialogs', 'SendToRecycleBin'",
  "foreach ($path in [Console]::In.ReadToEnd().Split([char]10)) { try {",
  "if ((New-Object IO.DriveInfo ([IO.Path]::GetPathRoot($path))).DriveType -ne 'Fixed') { continue }",
  "if ([IO.Directory]::Exists($path)) { [Microsoft.VisualBasic.FileIO.FileSystem]::DeleteDirectory($path, $how[0], $how[1]) }",
  "else { [Microsoft.VisualBasic.FileIO.FileSystem]::DeleteFile($path, $how[0], $how[1]) }",
  "} catch {} }",
];

/** Moves files and folders to the desktop's trash. Returns an error for each that couldn't be moved and is still there. */
export const moveAllToTrash = (paths: string[]): Promise<Error[]> =>
  recordWrite(paths, async () => {
    if (process.platform === "win32") return recycle(paths);
    const errors: Error[] = [];
    for (const path of paths) await move(path).catch((error) => errors.push(error));
    return errors;
  });

/** Throws if the file or folder can't be moved to the trash. */
export async function moveToTrash(path: string): Promise<void> {
  const [error] = await moveAllToTrash([path]);
  if (error) throw error;
}

async function recycle(paths: string[]): Promise<Error[]> {
  if (paths.length) await feedProgram(powershell(RECYCLE.join("\n")), paths.join("\n"));
  const left = await Promise.all(paths.map(async (path) => ((await isThere(path)) ? path : [])));
  return left.flat().map((path) => new Error(`Windows didn't take ${path} into its recycle bin.`));
}

async function move(path: string): Promise<void> {
  const { dev: device } = await lstat(path);
  if (process.platform === "darwin") {
    let trash = join(homedir(), ".Trash");
    // Each other disk has a trash of its own, with a folder for each user.
    if ((await stat(homedir())).dev !== device) {
      trash = join(await topOfDisk(dirname(path), device), ".Trashes", String(process.getuid?.()));
      await mkdir(trash, { recursive: true, mode: 0o700 });
    }
    await rename(path, await freeName(trash, basename(path)));
    return;
  }

  const home: Trash = {
    folder: join(process.env.XDG_DATA_HOME || join(homedir(), ".local", "share"), "Trash"),
    top: "/",
  };
  await mkdir(home.folder, { recursive: true, mode: 0o700 });
  if ((await lstat(home.folder)).dev === device) return putInto(home, path, rename);

  // Moving a file to another disk would copy it, so each disk has its own trash if possible.
  const top = await topOfDisk(dirname(path), device);
  const own: Trash = { folder: join(top, `.Trash-${process.getuid?.()}`), top };
  const canHaveOne = await mkdir(own.folder, { recursive: true, mode: 0o700 }).then(
    () => true,
    () => false,
  );
  if (canHaveOne) return putInto(own, path, rename);
  await putInto(home, path, (from, to) =>
    cp(from, to, { recursive: true, preserveTimestamps: true, verbatimSymlinks: true }).catch(
      async (error) => {
        await rm(to, { recursive: true, force: true });
        throw error;
      },
    ),
  );
  // The copy is complete, so nothing is lost if removing the original fails halfway.
  await rm(path, { recursive: true });
}

interface Trash {
  folder: string;
  /** the folder from which the paths in the trash's `.trashinfo` files start */
  top: string;
}

async function putInto(
  { folder, top }: Trash,
  path: string,
  move: (from: string, to: string) => Promise<void>,
): Promise<void> {
  const [files, info] = [join(folder, "files"), join(folder, "info")];
  for (const part of [files, info]) await mkdir(part, { recursive: true, mode: 0o700 });
  const { name, file } = await reserve(folder, endOfName(basename(path), LONGEST_NAME_BYTES));
  try {
    const from = top === "/" ? path : path.slice(top.length).replace(/^\//, "");
    const date = new Date(Date.now() - new Date().getTimezoneOffset() * 60_000).toISOString().slice(0, 19);
    const original = from.split("/").map(encodeURIComponent).join("/");
    await file.writeFile(`[Trash Info]\nPath=${original}\nDeletionDate=${date}\n`);
    await move(path, join(files, name));
  } catch (error) {
    await rm(join(info, `${name}.trashinfo`), { force: true });
    throw error;
  } finally {
    await file.close();
  }
}

/** Reserves a free name in the trash by creating its `.trashinfo` file, which fails if the name is taken. */
async function reserve(trash: string, wanted: string) {
  for (let count = 1; ; count++) {
    const name = count === 1 ? wanted : `${wanted}.${count}`;
    // A file in the trash can lack its `.trashinfo` file. Its name is taken all the same.
    if (await lstat(join(trash, "files", name)).catch(() => null)) continue;
    try {
      return { name, file: await open(join(trash, "info", `${name}.trashinfo`), "wx", 0o600) };
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
}

async function freeName(folder: string, wanted: string): Promise<string> {
  for (let count = 1; ; count++) {
    const path = join(folder, count === 1 ? wanted : `${wanted} ${count}`);
    if (!(await isThere(path))) return path;
  }
}

/** Throws if the host isn't allowed to look at this path. */
const isThere = (path: string): Promise<boolean> =>
  lstat(path).then(
    () => true,
    (error: NodeJS.ErrnoException) => {
      if (error.code === "ENOENT") return false;
      throw error;
    },
  );

async function topOfDisk(folder: string, device: number): Promise<string> {
  const above = dirname(folder);
  return above === folder || (await lstat(above)).dev !== device ? folder : topOfDisk(above, device);
}
