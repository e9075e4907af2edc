import { toRelativePath } from "../../files";
import { hostAPI } from "../hostAPI";

/** How the file diffs of a reply belong to its tool calls. */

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

/** Names an edit that came without a tool call: the FNV-1a hash of its reply, file and number. */
export function legacyToolCallId(messageId: string, filepath: string, sequence: number): string {
  const text = `${messageId}\0${filepath}\0${sequence}`;
  let hash = 2166136261;
  for (let index = 0; index < text.length; index++)
    hash = Math.imul(hash ^ text.charCodeAt(index), 16777619) >>> 0;
  return LEGACY_PREFIX + hash.toString(36);
}

/** Whether the model wrote the edit into its text, as it does in "Manual". */
export const isLegacyToolCallId = (id: unknown): boolean =>
  typeof id === "string" && id.startsWith(LEGACY_PREFIX);

/** A diff of a tool call is found by that call only, any other by its path. */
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

/** The diffs to list below a reply: one for each file and call, without those that its segments show. */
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

/** The path from the project's folder on, with slashes. A path outside of the project comes back whole. */
export const toProjectRelativePath = <Path extends string | null | undefined>(
  path: Path,
  projectPath: string | null | undefined,
): Path | string => (path && projectPath ? toRelativePath(path, projectPath, "/") : path);
