import { chmod, lstat, mkdir, writeFile } from "node:fs/promises";
import { basename, dirname, join, sep } from "node:path";
import { hostText } from "../../contract";

const OWN_FOLDER = ".vantre";
const IGNORED =
  "# Conversations, and what the agent notes for itself, stay on this computer.\n/chats/\n/chats.guest/\n/memory/\n/artifacts/.temp/\n/.gitignore\n";

/** The project's folder is gone. The user sees this error's message. */
class ProjectGone extends Error {
  readonly code = "ENOENT";

  constructor(project: string) {
    super(hostText("projectGone", { folder: project }));
  }
}

const TROUBLES = {
  ENOSPC: "projectDiskFull",
  EDQUOT: "projectDiskFull",
  EACCES: "projectTakesNoWrites",
  EPERM: "projectTakesNoWrites",
  EROFS: "projectTakesNoWrites",
} as const;

/**
 * `error` was thrown while a chat's file was being written. If the reason is a common one, such as a full disk, returns
 * an error with a message that the user understands. It has the same `code`.
 */
export function writeTrouble(error: unknown, path: string): NodeJS.ErrnoException {
  const { code } = error as NodeJS.ErrnoException;
  const text = TROUBLES[code as keyof typeof TROUBLES];
  if (!text) return error as Error;
  const [folder] = path.split(sep + OWN_FOLDER + sep);
  return Object.assign(new Error(hostText(text, { folder })), { code });
}

/**
 * Makes a folder inside a project's folder `.vantre`, and `.vantre` itself if it's missing. If the project's folder
 * doesn't exist, it isn't made, since the user may have moved the project.
 */
export async function makeFolder(path: string): Promise<void> {
  try {
    await mkdir(path, { mode: 0o700 });
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code === "EEXIST") return;
    if (code !== "ENOENT") throw error;
    if (basename(path) === OWN_FOLDER) throw new ProjectGone(dirname(path));
    await makeFolder(dirname(path));
    return makeFolder(path);
  }
  // Keeps chats out of commits. An existing `.gitignore` isn't changed.
  if (basename(dirname(path)) === OWN_FOLDER)
    await writeFile(join(dirname(path), ".gitignore"), IGNORED, { flag: "wx" }).catch(() => {});
}

/**
 * Makes sure that only the user's account can open the folders with chats. An earlier version of Vantre made them
 * readable for all accounts.
 */
export async function closeToOthers(chats: string): Promise<void> {
  for (const folder of [dirname(chats), chats]) {
    // If this is a link, `chmod` would change a folder elsewhere.
    if (!(await lstat(folder).catch(() => null))?.isDirectory()) return;
    await chmod(folder, 0o700).catch(() => {});
  }
}
