/*
 * Works out from a tool call's name, arguments and result text which files it wrote. Tool names
 * are normalized before they are looked up, and a list of files in the arguments wins over a
 * single path.
 */
import { isRecord, normalizedToolName } from "../../../contract";

export interface TouchedPath {
  path: string;
  state: "created" | "modified";
}

const FILE_WRITE_TOOLS = new Set(["write", "edit", "notebookedit"]);
const MOST_FILES = 5;

export const isFileWriteToolName = (name: unknown): boolean => FILE_WRITE_TOOLS.has(normalizedToolName(name));

export function toolInputFilePath(args: unknown): string | undefined {
  if (!isRecord(args)) return undefined;
  const named = args.file_path ?? args.path ?? args.filepath ?? args.target_notebook;
  return String(named ?? "").trim() || undefined;
}

/** The files that a call wrote. Empty for tools that write no files. */
export function touchedPathsOfWriteTools(name: unknown, args: unknown, resultText?: string): TouchedPath[] {
  if (!isFileWriteToolName(name) || !isRecord(args)) return [];
  // `files` is tried before `operations`; a list without a usable path falls through to the call's
  // own path.
  for (const list of [args.files, args.operations]) {
    const paths = Array.isArray(list)
      ? list
          .filter(isRecord)
          .slice(0, MOST_FILES)
          .flatMap((entry) => toolInputFilePath(entry) ?? [])
      : [];
    if (paths.length > 0) return paths.map((path) => ({ path, state: "modified" }));
  }
  const path = toolInputFilePath(args);
  if (!path) return [];
  // Without a result text, even a write counts as modified.
  const isNew = normalizedToolName(name) === "write" && /successfully created/i.test(resultText ?? "");
  return [{ path, state: isNew ? "created" : "modified" }];
}
