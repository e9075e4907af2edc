import { chatStore, isAssistantMessage } from "../chat";
import { filesWrittenBy } from "./compaction/registry/mergeArtifactRegistry";
import { toRegistryPath } from "./compaction/registry/registryEntries";

/**
 * The files that were written by replies without which the chat goes on when this message is answered anew. They stay
 * as they are, unless the user takes them back.
 */
export function filesOfReplacedReplies(chatId: string, messageId: string, projectRoot: string): string[] {
  const { getBranchMessages, _messagesBySession } = chatStore.getState();
  const branch = getBranchMessages(chatId);
  const kept = new Set(branch.slice(0, branch.findIndex(({ id }) => id === messageId) + 1));
  const replaced = (_messagesBySession.get(chatId) ?? []).filter((message) => !kept.has(message));
  const files = replaced.filter(isAssistantMessage).flatMap(filesWrittenBy);
  return [...new Set(files.map(({ path }) => toRegistryPath(path, projectRoot)))];
}

/** What the model must know of them, since it doesn't see those replies. Empty when there are none. */
export const describeReplacedReplies = (paths: readonly string[]): string =>
  paths.length
    ? [
        "<system-reminder>",
        `An earlier reply to this message was replaced, so you don't see it. It wrote to these files: ${paths.map((path) => `\`${path}\``).join(", ")}. What the user hasn't taken back is still there: read them first, and don't do again what is done already.`,
        "</system-reminder>",
      ].join("\n")
    : "";
