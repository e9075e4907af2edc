import { chmod, lstat, mkdir, writeFile } from "node:fs/promises";
import { basename, dirname, join, sep } from "node:path";
import { hostText } from "../../contract";

const OWN_FOLDER = ".vantre";
const IGNORED =
  "# Conversations, and what the agent notes for itself, stay on this computer.\n/chats/\n/chats.guest/\n/memory/\n/artifacts/.temp/\n/.gitignore\n";

/** The project's folder is gone. The message is written for the user. */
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

/** Why a file of a chat couldn't be written, in words for the user. The error's code stays. */
export function writeTrouble(error: unknown, path: string): NodeJS.ErrnoException {
  const { code } = error as NodeJS.ErrnoException;
  const text = TROUBLES[code as keyof typeof TROUBLES];
  if (!text) return error as Error;
  const [folder] = path.split(sep + OWN_FOLDER + sep);
  return Object.assign(new Error(hostText(text, { folder })), { code });
}

/**
 * Makes a folder inside a project's `.vantre`, and what lies above it. The project itself must be there:
 * one that was moved away while a chat went on isn't made anew. Only the user's account may look in: what an agent has
 * read stands in there too.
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
  // Keeps chats out of commits. A `.gitignore` that is there already stays as it is.
  if (basename(dirname(path)) === OWN_FOLDER)
    await writeFile(join(dirname(path), ".gitignore"), IGNORED, { flag: "wx" }).catch(() => {});
}

/** Closes the chats' folders to other accounts; an earlier version left them open. */
export async function closeToOthers(chats: string): Promise<void> {
  for (const folder of [dirname(chats), chats]) {
    // Through a link, `chmod` would change a folder elsewhere.
    if (!(await lstat(folder).catch(() => null))?.isDirectory()) return;
    await chmod(folder, 0o700).catch(() => {});
  }
}
