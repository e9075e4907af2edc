/** The project folder, its tree and files, search, token counts, chat media and attachments. */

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

/** A search answers at most so many hits of a kind. One more than that says that there are others. */
export const MOST_SEARCH_HITS = { names: 2000, lines: 5000 };
/** A last hit at this line says that the search ran out of time, so that others may be missing. */
export const OUT_OF_TIME_LINE = -1;

/** What can be wrong with the name of a new entry. A window has words of its own for each. */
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
  content: string;
  /** milliseconds; 0 for text that is older than the file */
  modifiedAt: number;
  /** other text, such as from before the file changed on disk, which the user may still want; empty for none */
  older?: string;
}

/** What a window couldn't tell the host, and the browser has kept. */
export interface LeftText extends UnsavedText {
  windowId: string;
}

/** Why a picture can't be attached. */
export type PictureProblem = "too large" | "unreadable";

export interface SavedMedia {
  name: string;
  fileType: string;
  fileSize: number;
  /** a flat name inside the chat's media folder */
  mediaRef: string;
  /** the other pieces of a picture that is too high for one */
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
      saved?: { textRef?: string; imageRefs?: import("./chatMessages").ExtractedImageRef[] };
    }
  | { ok: false; code: string; message: string };

export interface OpenResult {
  ok: boolean;
  error?: string;
}

/** Has the picker ask for files in place of a folder. */
export interface FileChoice {
  /** such as ".vtr" */
  extension?: string;
  /** where to begin; the user's home without it */
  folder?: string;
  several?: boolean;
}

/** What the in-page folder picker shows of one folder. */
export interface FolderListing {
  /** only when files are asked for */
  files?: { name: string; path: string }[];
  /** the file that was named in place of its folder */
  named?: string;
  path: string;
  /** null at the top of the file system */
  parent: string | null;
  folders: { name: string; path: string }[];
  /** only the first entries are listed */
  truncated: boolean;
}

/** Why a folder can't be shown. The window has its own words for the usual reasons. */
export interface FolderFailure {
  path: string;
  reason?: "missing" | "isFile" | "denied";
  error: string;
}

export interface FileRequests {
  /** null when there is no such file */
  "read-file-content"(path: string): string | null;
  "read-file-as-data-url"(path: string): string;
  /**
   * Null deletes the file, an empty text empties it. With `before`, a file that doesn't hold that text any more is
   * left alone. Answers true, every failure rejects.
   */
  "write-file-content"(path: string, content: string | null, before?: string | null): boolean;
  /** milliseconds; null when there is no such file */
  /** The first of these paths that exists, in full. They may count from the window's project or the user's home. */
  "find-file"(paths: string[]): string | null;
  "get-file-last-modified"(path: string): number | null;
  "get-file-size"(path: string): number | null;
  "directory-exists"(path: string): boolean;
  "read-directory"(path: string): FileTreeNode[];
  /** the same as text, for a window to read in steps */
  "read-directory-text"(path: string): Uint8Array;
  /** answered with what the user picks in the window's folder picker; null when cancelled */
  "open-folder-dialog"(): string | null;
  /** a folder by its path, which may begin with "~"; without one, the user's home */
  "folder-picker:list"(path?: string, files?: FileChoice): FolderListing | FolderFailure;
  "set-project-dir"(path: string): void;
  "watch-file"(path: string): void;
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
  /** with what the browser has kept of any window, for the host to have from now on */
  "unsaved-text:read"(project: string, path: string, left: LeftText[]): UnsavedText | null;
  /** a piece of a large text, in front of what "unsaved-text:keep" brings of this version */
  "unsaved-text:part"(project: string, path: string, version: string, part: string): void;
  /** Null forgets it. Whoever sends the text makes up its version, and says how many pieces went ahead. */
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
  /** whether two files of a chat hold the same */
  "media:isSame"(project: string, chatId: string, mediaRef: string, otherRef: string): boolean;
  /** A file stays that another window's draft or a waiting message has. */
  "media:delete"(project: string, chatId: string, mediaRef: string): void;
  "attachment:extract"(request: ExtractionRequest): ExtractionResult;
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
  "token-count-update"(update: { tokenCounts: Record<string, number>; progress: number }): void;
  "token-count-complete"(): void;
  "token-count-error"(failure: { error: string }): void;
  "project-summary-progress"(progress: unknown): void;
  "project-summary-complete"(result: unknown): void;
  "db-update-complete"(result: unknown): void;
  "folder-picker:open"(request: { requestId: string; files?: FileChoice }): void;
}
