/** The project folder, its tree and files, search, token counts, chat media and attachments. */

import type { PlanSeed } from "./browser";
import type { ExtractedImageRef } from "./chatMessages";

export interface FileTreeNode {
  path: string;
  name: string;
  is_directory: boolean;
  children: FileTreeNode[];
  /** an ignored folder comes without children; they load when it is opened */
  isIgnored?: boolean;
  token_count?: number;
}

export interface FileChange {
  type: "addFile" | "addDir" | "change" | "delete";
  path: string;
}

/** The most hits of each kind that are shown. A search returns one more if there are others. */
export const MOST_SEARCH_HITS = { names: 2000, lines: 5000 };
/** If the last hit has this line, it's no real hit: the search ran out of time, so hits may be missing. */
export const OUT_OF_TIME_LINE = -1;

/** Problems with the name of a new file or folder. The window translates these texts. */
export const NAME_PROBLEMS = {
  nameEmpty: "Name cannot be empty",
  nameInvalid: "Name contains invalid characters",
  nameReserved: "Name is reserved by the system",
  nameTooLong: "Name is too long",
  fileExists: "File already exists",
  folderExists: "Folder already exists",
} as const;

export interface SearchHit {
  file: string;
  /** counted from 1; 0 for a hit in the file's name or path */
  line: number;
  content: string;
}

/** Text of a file that the user hasn't saved. */
export interface UnsavedText {
  /** the user's text, and behind it the file's text that it began from */
  content: string;
  /** the length of that file's text; missing if an earlier version has stored only the user's */
  baseLength?: number;
  /** milliseconds */
  modifiedAt: number;
}

/** Unsaved text that a window couldn't send to the host, so that the browser kept it. */
export interface LeftText extends UnsavedText {
  windowId: string;
}

export type PictureProblem = "too large" | "unreadable";

export interface SavedMedia {
  name: string;
  fileType: string;
  fileSize: number;
  /** the file's name in the chat's media folder */
  mediaRef: string;
  /** a very tall picture is cut into pieces, and these are the others */
  further?: SavedMedia[];
}

export interface ExtractionRequest {
  data?: Uint8Array;
  sourcePath?: string;
  ext: string;
  fileName: string;
  renderPdfPages?: boolean;
  save?: { projectPath: string; chatId: string };
}

export type ExtractionResult =
  | {
      ok: true;
      text: string;
      textChars: number;
      pageCount?: number;
      warnings?: string[];
      saved?: { textRef?: string; imageRefs?: ExtractedImageRef[] };
    }
  | { ok: false; code: string; message: string };

export interface OpenResult {
  ok: boolean;
  error?: string;
}

/** Makes the folder picker ask for files instead of folders. */
export interface FileChoice {
  /** such as ".vtr" */
  extension?: string;
  /** the folder to start in; by default the user's home */
  folder?: string;
  several?: boolean;
}

/** What the in-page folder picker shows of one folder. */
export interface FolderListing {
  /** only when files are asked for */
  files?: { name: string; path: string }[];
  /** the file, if its path was given in place of a folder's */
  named?: string;
  path: string;
  /** null at the top of the file system */
  parent: string | null;
  folders: { name: string; path: string }[];
  /** only the first entries are listed */
  truncated: boolean;
}

/** Why a folder can't be shown. The window translates the usual reasons. */
export interface FolderFailure {
  path: string;
  reason?: "missing" | "isFile" | "denied";
  error: string;
}

export interface OpenInEditorEvent {
  filePath: string;
  sourceChatId?: string;
  planSeed?: PlanSeed | null;
  startLine?: number;
  endLine?: number;
  fromInlineFileLink?: boolean;
}

export interface FileRequests {
  /** null when there is no such file */
  "read-file-content"(path: string): string | null;
  "read-file-as-data-url"(path: string): string;
  /**
   * A `content` of null deletes the file. With `before`, the file is written only if it still holds that text. If
   * `content` lacks changes by others, or has them again, `editedFrom` is `content` without the user's edits. Returns true;
   * every failure rejects.
   */
  "write-file-content"(
    path: string,
    content: string | null,
    before?: string | null,
    editedFrom?: string,
  ): boolean;
  /**
   * Returns the full path of the first file or folder that exists. The given paths may be relative to the window's
   * project, or begin with "~". A file that was moved is found too; `chatId` is the chat that names the paths.
   */
  "find-file"(paths: string[], chatId?: string): string | null;
  /** milliseconds; null when there is no such file */
  "get-file-last-modified"(path: string): number | null;
  "get-file-size"(path: string): number | null;
  "directory-exists"(path: string): boolean;
  "read-directory"(path: string): FileTreeNode[];
  /** the tree of "read-directory" as text, which a window can read in steps */
  "read-directory-text"(path: string): Uint8Array;
  /** returns what the user picks in the window's folder picker; null if cancelled */
  "open-folder-dialog"(): string | null;
  /** a folder by its path, which may begin with "~"; without one, the user's home */
  "folder-picker:list"(path?: string, files?: FileChoice): FolderListing | FolderFailure;
  "set-project-dir"(path: string): void;
  /** Tells of the file's changes by "file-change", wherever it lies, until "unwatch-file". */
  "watch-file"(path: string): void;
  "unwatch-file"(path: string): void;
  "get-last-closed-project"(): string | null;
  "force-refresh-tree"(request?: { path: string }): void;
  "os:open-path"(path: string): OpenResult;
  "os:reveal-item"(path: string): OpenResult;
  "os:copy-to-clipboard"(path: string): OpenResult;

  createFile(path: string, content?: string): boolean;
  createFolder(path: string): boolean;
  deleteFile(path: string): boolean;
  deleteFolder(path: string): boolean;
  renameNode(from: string, to: string): boolean;
  /** what is wrong with the name, or null */
  validateNodeName(name: string, isDirectory: boolean, parent: string): string | null;

  "search-project-text"(root: string, query: string, caseSensitive?: boolean): SearchHit[];
  "search-project-regex"(root: string, pattern: string, caseSensitive?: boolean): SearchHit[];
  "search-file-names"(root: string, query: string, caseSensitive?: boolean): SearchHit[];
  "search-content-only"(root: string, query: string, caseSensitive?: boolean): SearchHit[];
  "get-token-count"(path: string): number;
  "get-directory-token-counts"(folder: string): Record<string, number>;
  "refresh-token-counts"(): void;
  "load-project-token-counts"(): void;
  "stop-token-counting"(): void;
  "update-project-summary"(folder: string): void;
  "get-all-file-summaries"(): { summaries: { file_path: string; summary: string }[] };
  /** one HTML text for each line */
  "highlight-syntax"(lines: string[], language: string): string[];

  /** which of these files have unsaved text */
  "unsaved-text:find"(project: string, paths: string[]): string[];
  /** `left` is the text that the browser kept for any window; the host takes it over */
  "unsaved-text:read"(project: string, path: string, left: LeftText[]): UnsavedText | null;
  /** sends a piece of a large text ahead; "unsaved-text:keep" sends the rest with the same `version` */
  "unsaved-text:part"(project: string, path: string, version: string, part: string): void;
  /**
   * Stores an unsaved text; null deletes it. The sender makes up `version`, and `pieces` is how many pieces were sent
   * ahead.
   */
  "unsaved-text:keep"(
    project: string,
    path: string,
    text: UnsavedText | null,
    version?: string,
    pieces?: number,
  ): void;

  "media:save"(
    project: string,
    chatId: string,
    source: string,
    name: string,
    type: string,
  ): SavedMedia | PictureProblem;
  "media:saveBuffer"(
    project: string,
    chatId: string,
    bytes: Uint8Array,
    name: string,
    type: string,
  ): SavedMedia | PictureProblem;
  "media:readBase64"(project: string, chatId: string, mediaRef: string): string;
  /** whether two files of a chat have the same content */
  "media:isSame"(project: string, chatId: string, mediaRef: string, otherRef: string): boolean;
  /** Keeps the file if another window's draft or a waiting message uses it. */
  "media:delete"(project: string, chatId: string, mediaRef: string): void;
  "attachment:extract"(request: ExtractionRequest): ExtractionResult;
  "file:open-in-editor"(
    path: string,
    sourceChatId?: string,
    startLine?: number,
    endLine?: number,
    fromInlineFileLink?: boolean,
  ): { success: boolean; code?: string; reason?: string };
}

export interface FileMessages {
  /** answered by "refreshed-tree" */
  "force-refresh-tree"(request: { path: string }): void;
  "file-association-renderer-ready"(): void;
  "folder-picker:picked"(answer: { requestId: string; path: string | string[] | null }): void;
}

export interface FileEvents {
  "file-change"(change: FileChange): void;
  "refreshed-tree"(tree: FileTreeNode[]): void;
  "project-opened"(event: { type: "project-opened"; folderPath: string } | { type: "switch-project" }): void;
  "file-association-open"(file: { filePath: string }): void;
  "file:open-in-editor"(file: OpenInEditorEvent): void;
  "token-count-update"(update: { tokenCounts: Record<string, number>; progress: number }): void;
  "token-count-complete"(): void;
  "token-count-error"(failure: { error: string }): void;
  "project-summary-progress"(progress: unknown): void;
  "project-summary-complete"(result: unknown): void;
  "db-update-complete"(result: unknown): void;
  "folder-picker:open"(request: { requestId: string; files?: FileChoice }): void;
}
