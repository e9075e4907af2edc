/*
 * Links the parts of a reply to the file edits in the diff state. A tool call is recognised by its
 * tool name and matched by its path and call id; a file edit part is matched by its call id or,
 * without one, by its file name. One pass over the reply uses these lookups to gather the keys of
 * the edits it shows.
 */
import {
  isRecord,
  type PermissionInfo,
  type ResponseContentItem,
  type ToolEventContent,
} from "../../../contract";
import { fileDiffKey, findFileDiffForToolCall, isEditOrWriteTool } from "../../chat";
import type { FileDiff, MessageDiffState } from "../../edits";
import { toolCallIdOf } from "../../engine";

/** Finds out which part of a reply shows which file edit. */

export const editToolName = ({ toolName, payload }: ToolEventContent): string =>
  toolName || payload?.name || payload?.displayName || "";

export function isEditCall(content: ToolEventContent): boolean {
  const name = editToolName(content);
  return isEditOrWriteTool(name) || name === "NotebookEdit";
}

/** The file that an edit call changes. */
export function editedPathOf(
  { payload }: ToolEventContent,
  info: PermissionInfo | undefined = payload?.permissionInfo,
): string | undefined {
  const input = isRecord(payload?.input) ? payload.input : {};
  const args = isRecord(payload?.args) ? payload.args : {};
  // The order is the priority: the permission's path, then the input, the args and the payload
  // itself. Values that are empty or no strings are passed over, and the result is undefined if
  // none is left.
  const paths = [
    info?.type === "file_editing" ? info.filepath : undefined,
    input.file_path,
    input.filepath,
    args.file_path,
    args.filepath,
    args.target_notebook,
    payload?.file_path,
    payload?.filepath,
  ];
  return paths.find((path): path is string => typeof path === "string" && path !== "");
}

export const findDiffOfCall = (
  state: MessageDiffState | undefined,
  content: ToolEventContent,
  path: string | undefined,
): FileDiff | undefined =>
  findFileDiffForToolCall(state, path, toolCallIdOf(content), content.payload?.meta?.resolvedPath);

/**
 * Runs of either slash become one, so `src\a.ts` and `src//a.ts` both give `src/a.ts`.
 */
const slashed = (path: string) => path.replace(/[\\/]+/g, "/");

/** Finds the edit of a file by the name in the reply, which may be a partial path. */
function findDiffForFileName(state: MessageDiffState | undefined, name: string): FileDiff | undefined {
  const wanted = slashed(name).replace(/^\//, "");
  const baseName = wanted.split("/").at(-1) ?? wanted;
  // The slash put before both sides lets only whole names match: `a.ts` fits `/src/a.ts` but not
  // `/src/data.ts`. The base name is enough, so the first such diff in the list is taken.
  return state?.fileDiffs.find(({ diffId }) => {
    const path = `/${slashed(diffId.filepath).replace(/^\//, "")}`;
    return path.endsWith(`/${wanted}`) || path.endsWith(`/${baseName}`);
  });
}

/**
 * Uses the path and call id of the diff rather than those in the reply, where the path may be
 * partial.
 */
export const diffKeyOf = ({ diffId }: FileDiff): string => fileDiffKey(diffId.filepath, diffId.toolCallId);

export function findDiffOfFileEdit(
  state: MessageDiffState | undefined,
  { filepath, toolCallId }: { filepath?: string; toolCallId?: string },
): FileDiff | undefined {
  // A call id rules out the search by name, even if the lookup finds nothing. An empty or missing
  // path is searched as `user_file`.
  return toolCallId
    ? findFileDiffForToolCall(state, filepath, toolCallId)
    : findDiffForFileName(state, filepath || "user_file");
}

export interface InlineDiffKeys {
  /**
   * Holds the edits of tool calls and of file edit parts, so it includes all claimed keys.
   */
  inlineRenderedDiffKeys: ReadonlySet<string>;
  /** edits that are shown by a tool call, so that no other part shows them again */
  toolClaimedDiffKeys: ReadonlySet<string>;
  /**
   * Ids are gathered whether or not a diff was found for them.
   */
  contentToolCallIds: ReadonlySet<string>;
}

export function collectInlineDiffKeys(
  items: readonly ResponseContentItem[],
  state: MessageDiffState | undefined,
): InlineDiffKeys {
  const inlineRenderedDiffKeys = new Set<string>();
  const toolClaimedDiffKeys = new Set<string>();
  const contentToolCallIds = new Set<string>();
  const addCall = (content: ToolEventContent) => {
    const id = toolCallIdOf(content);
    if (id) contentToolCallIds.add(id);
    // The id has been noted by now, so a call that edits nothing or has no diff yet still counts
    // as part of the reply.
    const diff = state && isEditCall(content) && findDiffOfCall(state, content, editedPathOf(content));
    if (!diff) return;
    inlineRenderedDiffKeys.add(diffKeyOf(diff));
    toolClaimedDiffKeys.add(diffKeyOf(diff));
  };
  for (const item of items) {
    if (item.type === "tool_event") addCall(item.content);
    else if (item.type === "tool_group") for (const { data } of item.content.tools) data && addCall(data);
    else if (item.type === "file_edit") {
      const { filepath, toolCallId } = item.content;
      if (toolCallId) contentToolCallIds.add(toolCallId);
      const diff = findDiffOfFileEdit(state, item.content);
      // Without a diff, the key comes from the part's own path and call id.
      inlineRenderedDiffKeys.add(diff ? diffKeyOf(diff) : fileDiffKey(filepath, toolCallId));
    }
  }
  return { inlineRenderedDiffKeys, toolClaimedDiffKeys, contentToolCallIds };
}
