import { pathBaseName } from "../paths/relativePaths";

/** A range of lines in a file that the user adds to a chat. Lines count from 1. */
export interface CodeReference {
  absPath: string;
  displayName: string;
  startLine: number;
  endLine: number;
  /** the lines as the editor shows them, if the file has unsaved changes when they are sent */
  unsavedText?: string;
}

export const CODE_REFERENCE_MIME = "x-vantre-coderef";
const CODE_REFERENCE_PAYLOAD_TYPE = "vantre-code-reference";

const toLine = (value: number) => (Number.isFinite(value) ? Math.max(1, Math.floor(value)) : 1);

export function makeCodeReference(absPath: string, lineA: number, lineB: number): CodeReference {
  const [a, b] = [toLine(lineA), toLine(lineB)];
  return {
    absPath,
    displayName: pathBaseName(absPath),
    startLine: Math.min(a, b),
    endLine: Math.max(a, b),
  };
}

interface EditorSelection {
  startLineNumber: number;
  endLineNumber: number;
  endColumn: number;
}

/** A selection that ends at the start of a line doesn't include that line. */
export function selectionToLineRange(selection: EditorSelection): { startLine: number; endLine: number } {
  const { startLineNumber, endLineNumber, endColumn } = selection;
  const endsBefore = endLineNumber > startLineNumber && endColumn === 1;
  return { startLine: startLineNumber, endLine: endsBefore ? endLineNumber - 1 : endLineNumber };
}

export const lineRangeText = ({ startLine, endLine }: CodeReference): string =>
  startLine === endLine ? String(startLine) : `${startLine}-${endLine}`;

export const codeReferenceLabel = (reference: CodeReference): string =>
  `${reference.displayName}:${lineRangeText(reference)}`;

/**
 * Matches the path in a token such as `@{coderef:3:/src/a.ts}`. A "}" in the path is written as "\}". Any other
 * backslash is part of the path.
 */
export const TOKEN_PATH = String.raw`((?:\\\}|[^}])+)`;
export const escapeTokenPath = (path: string): string => path.replaceAll("}", "\\}");
export const unescapeTokenPath = (path: string): string => path.replaceAll("\\}", "}");

/** The reference as it's written in prompts. */
export const codeReferenceToken = (reference: CodeReference): string =>
  `@{coderef:${lineRangeText(reference)}:${escapeTokenPath(reference.absPath)}}`;

export function parseCodeReferenceRange(range: string, absPath: string): CodeReference {
  const [start, end = start] = range.split("-").map((line) => Number.parseInt(line, 10));
  return makeCodeReference(absPath, start, end);
}

export function setCodeReferenceDragData(
  dataTransfer: DataTransfer,
  text: string,
  { absPath, startLine, endLine }: CodeReference,
): void {
  dataTransfer.setData("text/plain", text);
  dataTransfer.setData(
    CODE_REFERENCE_MIME,
    JSON.stringify({ type: CODE_REFERENCE_PAYLOAD_TYPE, absPath, startLine, endLine }),
  );
}

/** Returns null if the data contains no valid reference. Other programs can put data there too. */
export function readCodeReferenceFromDrag(
  dataTransfer: Pick<DataTransfer, "getData"> | null,
): CodeReference | null {
  try {
    const payload = JSON.parse(dataTransfer?.getData(CODE_REFERENCE_MIME) || "null");
    if (payload?.type !== CODE_REFERENCE_PAYLOAD_TYPE) return null;
    const { absPath, startLine, endLine } = payload;
    if (typeof absPath !== "string" || !absPath) return null;
    if (!Number.isFinite(startLine) || !Number.isFinite(endLine)) return null;
    return makeCodeReference(absPath, startLine, endLine);
  } catch {
    return null;
  }
}
