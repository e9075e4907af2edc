/*
 * Turns the JSON output of a read call for several files into one entry per file, and shortens a
 * file's error to a label. The wrapper is checked strictly, but each result is read leniently, so
 * one malformed result becomes a failed entry instead of discarding the batch.
 */
import { isRecord } from "../../../../contract";
import { parseJsonObject } from "../parseJsonObject";
import { dottedExtensionOf, stripLineNumberPrefixes } from "./outputText";

/** One file of a call that read several. */
export interface BatchReadEntry {
  filePath: string;
  success: boolean;
  content?: string;
  error?: string;
  extension: string;
  startLineNumber: number;
  mediaType?: "image" | "pdf";
}

/** Returns nothing if the output doesn't come from reading several files. */
export function parseBatchReadOutput(output: string): BatchReadEntry[] | undefined {
  const batch = parseJsonObject(output);
  if (batch?._batch !== true || !isRecord(batch.results)) return undefined;
  const files = Object.entries(batch.results);
  return files.length > 0 ? files.map(([filePath, result]) => toEntry(filePath, result)) : undefined;
}

function toEntry(filePath: string, value: unknown): BatchReadEntry {
  const { success, output, error } = isRecord(value) ? value : {};
  const mediaType = isRecord(output) && (output.type === "image" || output.type === "pdf") && output.type;
  return {
    filePath,
    success: success === true,
    startLineNumber: 1,
    ...(typeof output === "string" && stripLineNumberPrefixes(output)),
    ...(typeof error === "string" && { error }),
    extension: dottedExtensionOf(filePath),
    ...(mediaType && { mediaType }),
  };
}

const ERROR_LABELS: readonly [error: RegExp, label: string][] = [
  [/^file_not_found/, "File not found"],
  [/^not_a_file$/, "Not a file"],
  [/^permission_denied$/, "Permission denied"],
  [/^is_directory$/, "Is a directory"],
  [/^missing_file_path$/, "No file path"],
  [/^read_batch_max_paths_exceeded$/, "Too many files (max 10)"],
  [/^invalid_(?:offset|limit)/, "Invalid range"],
];
const LONGEST_SHOWN_ERROR = 60;

/** A short reason why a file couldn't be read. */
export function batchReadErrorLabel(error: string | undefined): string {
  const text = error?.trim();
  if (!text) return "Error";
  const label = ERROR_LABELS.find(([pattern]) => pattern.test(text))?.[1];
  // An underscore is taken as the sign of a code: "disk_full" becomes "Could not read file", while
  // "Disk is full" is shown as it is.
  const isReadable = text.length <= LONGEST_SHOWN_ERROR && !text.includes("_");
  return label ?? (isReadable ? text : "Could not read file");
}
