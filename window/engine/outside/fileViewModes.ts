import { isMarkdownFile } from "../../files";

export type FileViewMode = "edit" | "preview";

/** What the user chose for each file while this window was open. */
const chosen = new Map<string, FileViewMode>();

export const getFileViewMode = (path: string | null | undefined): FileViewMode =>
  path ? (chosen.get(path) ?? (isMarkdownFile(path) ? "preview" : "edit")) : "edit";

export const setFileViewMode = (path: string, mode: FileViewMode): void => void chosen.set(path, mode);
