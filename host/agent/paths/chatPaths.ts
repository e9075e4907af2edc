import { createHash } from "node:crypto";
import { readFile, stat } from "node:fs/promises";
import { dirname, join, relative, sep } from "node:path";
import { followLinks, isInside } from "../../disk/followLinks";
import { writtenPath } from "../../disk/writtenPath";
import { startsPrograms } from "./startsPrograms";

/**
 * What the tools of one chat need to know about the path of a file, for example whether it leads out of the project.
 */
export interface ChatPaths {
  /** whether the project is still in the folder that it had when this object was made */
  isProjectThere(): boolean;
  /** returns the absolute path for a path that the model wrote */
  resolve(path: string): string;
  /** the path as the user and the model see it: relative if it's inside the project */
  label(path: string): string;
  /** returns where the path leads if that's outside the project and the allowed folders, else null */
  placeOutside(path: string): Promise<string | null>;
  /** whether writing this file can start a program, or give an agent more rights */
  startsPrograms(path: string): Promise<boolean>;
  /** tells the model where the file is now, if it or its folder was renamed */
  describeRename(path: string): string | undefined;
  /** whether the chat has read or written the file */
  knows(path: string): boolean;
  /** whether this path outside the project may be read without asking the user, such as the files of a skill */
  isOpenToRead(place: string): Promise<boolean>;
  /** describes the file's content as the chat knows it, else the current one; undefined if there is no file */
  stateOf(path: string): Promise<string | undefined>;
  /** remembers the file's current content as known to the chat, or the one that `stateOf` described earlier */
  noteRead(path: string, state?: string): Promise<void>;
  /** whether a file that the chat knows has changed since `noteRead` */
  hasChanged(path: string): Promise<boolean>;
  /** returns the path for a file that stores a tool's long output */
  outputFile(name: string): string;
}

export { isInside };

/** Returns the innermost folder that holds all these paths, or the path itself if there is only one. */
export function commonPlace(paths: string[], folder = paths[0]): string {
  if (paths.every((path) => isInside(path, folder))) return folder;
  const above = dirname(folder);
  // On Windows, paths on several disks have no common folder.
  return above === folder ? paths.join(", ") : commonPlace(paths, above);
}

/** These are functions, since their answers change when the project's folder is renamed. */
interface ChatPlace {
  isProjectThere(): boolean;
  toolOutput(): string;
}

/**
 * Matches the files that store the messages of chats. They count as outside the project, so that no model reads them
 * unasked. An online model mustn't see what the user wrote to a local one.
 */
const CHAT_RECORD = /[/\\]\.vantre[/\\]chats(\.guest)?[/\\](?!chat-[^/\\]+[/\\](media|tool-output)([/\\]|$))/;

/** For a file with more bytes than this, only date and size are compared to notice a change, not the content. */
const MOST_HASHED = 4_000_000;

export function createChatPaths(
  projectDir: string,
  { isProjectThere, toolOutput }: ChatPlace,
  allowedDirectories: () => Promise<string[]>,
  dataDir?: string,
  isOpenToRead: ChatPaths["isOpenToRead"] = async () => false,
  filesThatRun: () => Promise<string[]> = async () => [],
  presentPath = (path: string) => path,
): ChatPaths {
  const known = new Map<string, string>();
  // Describes the file's current content with a hash. The date alone isn't enough, since a formatter can write a file
  // again without changing it.
  const presentState = async (path: string) => {
    try {
      const { mtimeMs, size } = await stat(path);
      if (size > MOST_HASHED) return `${mtimeMs}:${size}`;
      return createHash("sha256")
        .update(await readFile(path))
        .digest("base64");
    } catch {
      return undefined;
    }
  };
  /** What the chat has read belongs to the file, so it also holds after a rename. */
  const knownState = (path: string) =>
    known.get(path) ?? [...known].find(([former]) => presentPath(former) === path)?.[1];
  const label = (path: string) =>
    isInside(path, projectDir) ? relative(projectDir, path).replaceAll(sep, "/") || "." : path;
  return {
    isProjectThere,
    resolve: (path) => writtenPath(projectDir, path),
    label,
    async placeOutside(path) {
      const [place, project] = await Promise.all([path, projectDir].map(followLinks));
      if (CHAT_RECORD.test(place)) return place;
      if (isInside(place, project)) return null;
      const allowed = await allowedDirectories();
      for (const folder of allowed)
        if (isInside(place, await followLinks(writtenPath("", folder)))) return null;
      return place;
    },
    startsPrograms: async (path) => startsPrograms(path, projectDir, dataDir, await filesThatRun()),
    describeRename: (path) => {
      const present = presentPath(path);
      if (present !== path)
        return `${label(path)} is ${label(present)} now, since it or its folder was renamed.`;
    },
    knows: (path) => knownState(path) !== undefined,
    isOpenToRead,
    stateOf: async (path) => knownState(path) ?? presentState(path),
    noteRead: async (path, state) => {
      const read = state ?? (await presentState(path));
      if (read) known.set(path, read);
      else known.delete(path);
    },
    hasChanged: async (path) => {
      const then = knownState(path);
      return then !== undefined && then !== (await presentState(path));
    },
    // `name` may contain an id from a stored chat, which somebody could have edited. So the slashes are replaced, and
    // the path can't lead to another folder.
    outputFile: (name) => join(toolOutput(), name.replace(/[/\\\0]/g, "_")),
  };
}
