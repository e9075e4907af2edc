import type { HistoryContent } from "./historyState";
import type { TreeNode } from "./storedMessage";

/**
 * A chat's messages form a tree, and the user sees one path in it. Throws if this path has a gap, or if ids
 * are missing or occur twice.
 */
export function checkLineage({ messages, activeBranchPath }: HistoryContent): void {
  const byId = new Map(messages.map((message) => [message.id, message]));
  const isMissingPath = messages.length > 0 && activeBranchPath.length === 0;
  if (
    byId.size !== messages.length ||
    messages.some(({ id }) => !id) ||
    new Set(activeBranchPath).size !== activeBranchPath.length ||
    isMissingPath
  )
    throw new Error("Invalid conversation lineage");
  let parent: TreeNode | undefined;
  for (const id of activeBranchPath) {
    const message = byId.get(id);
    const isLinked = parent
      ? message?.parent_id === parent.id && parent.children_id.includes(id)
      : !message?.parent_id;
    if (!message || !isLinked) throw new Error("Conversation lineage does not match its messages");
    parent = message;
  }
}

/** The ids from the root down to a message. */
export function pathTo(messages: TreeNode[], id: string | null): string[] {
  const byId = new Map(messages.map((message) => [message.id, message]));
  const path = new Set<string>();
  for (let at = id ? byId.get(id) : undefined; at && !path.has(at.id); at = byId.get(at.parent_id ?? ""))
    path.add(at.id);
  return [...path].reverse();
}

/** Maps the id of each message on a path to the id of the next one. */
export const selectionsOn = (path: string[]): Record<string, string> =>
  Object.fromEntries(path.slice(1).map((id, index) => [path[index], id]));

/**
 * Returns the path of messages to show. It begins at the present root. Each message is followed by the child that the
 * user chose in `selections`, or else by the newest child.
 */
export function pathForSelections(
  { messages, activeBranchPath }: HistoryContent,
  selections: Record<string, string>,
): string[] {
  const byId = new Map(messages.map((message) => [message.id, message]));
  const newest = (among: TreeNode[]) =>
    among.reduce<TreeNode | undefined>(
      (best, message) => (best && best.time > message.time ? best : message),
      undefined,
    );
  const path = new Set<string>();
  let at = byId.get(activeBranchPath[0]) ?? newest(messages.filter((message) => !message.parent_id));
  while (at && !path.has(at.id)) {
    path.add(at.id);
    const children = at.children_id.flatMap((id) => byId.get(id) ?? []);
    const chosen = selections[at.id];
    at = children.find((child) => child.id === chosen) ?? newest(children);
  }
  return [...path];
}
