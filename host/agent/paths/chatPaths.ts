import { readlink, realpath, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, join, relative, resolve, sep } from "node:path";

/** The files of a project as one chat sees them. */
export interface ChatPaths {
  /** a path as the model wrote it, made absolute */
  resolve(path: string): string;
  /** the short form for texts */
  label(path: string): string;
  /** where the path leads, if that is outside the project and the folders that the user allowed */
  placeOutside(path: string): Promise<string | null>;
  /** remembers the state in which the chat knows a file */
  noteRead(path: string): Promise<void>;
  /** whether a file that the chat knows was changed by someone else */
  hasChanged(path: string): Promise<boolean>;
  /** where long output of this chat goes */
  outputFile(name: string): string;
}

export const isInside = (path: string, folder: string): boolean =>
  path === folder || path.startsWith(folder.endsWith(sep) ? folder : folder + sep);

/** The innermost folder that holds all of these, or the only one itself. */
export const commonPlace = ([first, ...others]: string[]): string =>
  others.every((path) => isInside(path, first)) ? first : commonPlace([dirname(first), ...others]);

export const expandHome = (path: string): string => path.replace(/^~(?=\/|$)/, homedir());

/** The place that a path leads to, links followed, also those to something that doesn't exist yet. */
async function followLinks(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch (error) {
    if (dirname(path) === path) return path;
    const parent = await followLinks(dirname(path));
    const isMissing = (error as NodeJS.ErrnoException).code === "ENOENT";
    const target = isMissing ? await readlink(path).catch(() => null) : null;
    return target === null ? join(parent, basename(path)) : followLinks(resolve(parent, target));
  }
}

export function createChatPaths(
  projectDir: string,
  toolOutput: string,
  allowedDirectories: () => Promise<string[]>,
): ChatPaths {
  const known = new Map<string, string>();
  const state = async (path: string) => {
    const { mtimeMs, size } = await stat(path);
    return `${mtimeMs}:${size}`;
  };
  return {
    resolve: (path) => resolve(projectDir, expandHome(path)),
    label: (path) => (isInside(path, projectDir) ? relative(projectDir, path) || "." : path),
    async placeOutside(path) {
      const place = await followLinks(path);
      if (isInside(place, await followLinks(projectDir))) return null;
      const allowed = await allowedDirectories();
      for (const folder of allowed)
        if (isInside(place, await followLinks(resolve(expandHome(folder))))) return null;
      return place;
    },
    noteRead: async (path) => {
      const now = await state(path).catch(() => undefined);
      if (now) known.set(path, now);
      else known.delete(path);
    },
    hasChanged: async (path) => {
      const then = known.get(path);
      return then !== undefined && then !== (await state(path).catch(() => undefined));
    },
    outputFile: (name) => join(toolOutput, name),
  };
}
