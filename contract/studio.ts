export interface StudioProject {
  /** the project's folder, which identifies it */
  path: string;
  name: string;
  description: string;
  folderName: string;
  pinned: boolean;
  /** in the order in which they were pinned */
  pinnedChats?: string[];
  archivedAt?: number;
  updatedAt: number;
  /** when the folder was made, which tells this project from a deleted one in the same place */
  madeAt?: number;
  /** the folder is the user's own, and stays when the project is removed */
  external?: boolean;
}

export const MAX_PINNED_CHATS = 5;

export const compareStudioProjects = (a: StudioProject, b: StudioProject): number =>
  Number(b.pinned) - Number(a.pinned) || b.updatedAt - a.updatedAt;

export type StudioProjectPatch = Partial<
  Pick<StudioProject, "name" | "description" | "pinned" | "pinnedChats">
> & {
  /** null takes the project out of the archive */
  archivedAt?: number | null;
};

export interface StudioFailure {
  ok: false;
  code:
    | "INVALID_NAME"
    | "NAME_TAKEN"
    | "OUTSIDE_ROOT"
    | "NOT_A_FOLDER"
    | "ALREADY_ADDED"
    | "IO_ERROR"
    | "BUSY";
  message?: string;
}

export type StudioAnswer = { ok: true } | StudioFailure;
export type StudioResult = { ok: true; value: StudioProject } | StudioFailure;

export interface ShelfEntry {
  name: string;
  path: string;
  updatedAt: number;
  /** when it was written or put there. A copy keeps the `updatedAt` of the file that was copied. */
  changedAt: number;
}

/** What a project's folder holds for its user, each list with the newest first. */
export interface StudioContextListing {
  /** directly in the folder */
  documents: ShelfEntry[];
  /** in its subfolders, whose names are part of theirs */
  inFolders?: ShelfEntry[];
  /** attached in chats */
  fromChats: ShelfEntry[];
  /** made by agents, in ".vantre/artifacts/" */
  madeHere: ShelfEntry[];
  /** the full counts, when the lists are cut */
  totals?: Record<"documents" | "inFolders" | "fromChats" | "madeHere", number>;
  /** describes the programs on this machine that can make documents */
  programs?: string;
}

/** Whether a file is only a means for the agent, such as a script, and of no interest to the user. */
export const isWorkingFile = (path: string): boolean =>
  /(^|[\\/])\.vantre[\\/]artifacts[\\/]\.temp[\\/]/.test(path);

const RUNS_SCRIPT = /^(?:python3?|node) (?:"([^"`$\n]+)"|'([^'\n]+)'|((?:[^\s"'`;&|<>$()*?[{~\\]|\\ )+))$/;

/** Returns the script that makes a document, if running it is all that the command does. */
export function workingScriptOf(command: string): string | undefined {
  const [, inDouble, inSingle, plain] = RUNS_SCRIPT.exec(command.trim()) ?? [];
  const path = inDouble ?? inSingle ?? plain?.replaceAll("\\ ", " ") ?? "";
  // An argument that begins with "-" is an option, which can contain code.
  return isWorkingFile(path) && !/^-|\.\./.test(path) ? path : undefined;
}

export interface ProjectInstructions {
  text: string;
  /** the user saved this text here; any other text came with the folder and isn't trusted */
  isOwn: boolean;
}

export interface StudioRequests {
  "studio:list-projects"(): StudioProject[];
  "studio:get-root"(): string;
  "studio:create-project"(name: string, description: string): StudioResult;
  "studio:update-project-meta"(project: string, patch: StudioProjectPatch): { ok: boolean };
  "studio:list-context"(project: string): StudioContextListing;
  "studio:attach-context"(project: string): StudioAnswer;
  "studio:add-document"(project: string, name: string, content: Uint8Array): StudioAnswer;
  "studio:read-instructions"(project: string): ProjectInstructions;
  /** `before` is the text in which the user made their changes. What was saved elsewhere since then stays. */
  "studio:write-instructions"(project: string, text: string, before?: string): StudioAnswer;
  "studio:loose-root"(): string;
  "studio:loose-project"(): StudioProject | null;
  "studio:pick-folder"(): string | null;
  "studio:adopt-folder"(folder: string, name?: string, description?: string): StudioResult;
  "studio:remove-project"(project: string): StudioAnswer;
  "studio:move-chat"(chatId: string, from: string, to: string): StudioAnswer;
}
