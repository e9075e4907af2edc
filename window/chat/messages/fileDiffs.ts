import { toRelativePath } from "../../files";
import { hostAPI } from "../hostAPI";

/** Matches a reply's file diffs with its tool calls. */

interface DiffOfCall {
  diffId: { filepath: string; toolCallId?: string };
}

function normalizeDiffPath(path: string | null | undefined, foldCase = true): string {
  const plain = (path ?? "").replaceAll("\\", "/").replace(/^\.\//, "");
  return foldCase && hostAPI().platform !== "linux" ? plain.toLowerCase() : plain;
}

export const fileDiffKey = (filepath: string, toolCallId?: string | null): string =>
  toolCallId ? `${filepath}::${toolCallId}` : filepath;

const LEGACY_PREFIX = "legacy:";

/** Creates the id of an edit without a tool call: an FNV-1a hash of the reply's id, the file and a number. */
export function legacyToolCallId(messageId: string, filepath: string, sequence: number): string {
  const text = `${messageId}\0${filepath}\0${sequence}`;
  let hash = 2166136261;
  for (let index = 0; index < text.length; index++)
    hash = Math.imul(hash ^ text.charCodeAt(index), 16777619) >>> 0;
  return LEGACY_PREFIX + hash.toString(36);
}

/** Whether the model wrote the edit into its text, as it does in manual mode. */
export const isLegacyToolCallId = (id: unknown): boolean =>
  typeof id === "string" && id.startsWith(LEGACY_PREFIX);

/** Finds a file's diff. A tool call's diff is found by the call's id, any other by its path. */
export function findFileDiffForToolCall<Diff extends DiffOfCall>(
  messageDiffs: { fileDiffs: readonly Diff[] } | null | undefined,
  filepath?: string | null,
  toolCallId?: string | null,
  resolvedPath?: string | null,
): Diff | undefined {
  if (!filepath && !toolCallId) return undefined;
  const path = normalizeDiffPath(filepath);
  const resolved = normalizeDiffPath(resolvedPath);
  return messageDiffs?.fileDiffs.find(({ diffId }) => {
    if (diffId.toolCallId) return diffId.toolCallId === toolCallId;
    const own = normalizeDiffPath(diffId.filepath);
    return (
      path !== "" &&
      (own === path ||
        own.endsWith(`/${path}`) ||
        path.endsWith(`/${own}`) ||
        (resolved !== "" && own === resolved))
    );
  });
}

const STATUS_RANKS: Record<string, number> = {
  done: 4,
  error: 3,
  "save-conflict": 3,
  "early-exit": 2,
  merging: 1,
};
const rankOf = ({ status }: { status: string }): number => STATUS_RANKS[status] ?? 0;

/** The diffs listed below a reply: one for each file and call, without those that the reply already shows. */
export function dedupeFileDiffs<Diff extends DiffOfCall & { status: string }>(
  diffs: readonly Diff[] | null | undefined,
  keysShownInline: ReadonlySet<string>,
  contentToolCallIds?: ReadonlySet<string>,
): Diff[] {
  const best = new Map<string, Diff>();
  for (const diff of diffs ?? []) {
    const key = fileDiffKey(diff.diffId.filepath, diff.diffId.toolCallId);
    const known = best.get(key);
    if (!known || rankOf(diff) > rankOf(known)) best.set(key, diff);
  }
  return [...best].flatMap(([key, diff]) => {
    const { toolCallId } = diff.diffId;
    const isOfOtherContent =
      contentToolCallIds &&
      toolCallId &&
      !isLegacyToolCallId(toolCallId) &&
      !contentToolCallIds.has(toolCallId);
    return keysShownInline.has(key) || isOfOtherContent ? [] : diff;
  });
}

/** The path relative to the project, with forward slashes. A path outside the project isn't shortened. */
export const toProjectRelativePath = <Path extends string | null | undefined>(
  path: Path,
  projectPath: string | null | undefined,
): Path | string => (path && projectPath ? toRelativePath(path, projectPath, "/") : path);
