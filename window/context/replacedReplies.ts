import type { ChatMessage } from "../../contract";
import { chatStore, isAssistantMessage } from "../chat";
import { filesWrittenBy } from "./compaction/registry/mergeArtifactRegistry";
import { toRegistryPath } from "./compaction/registry/registryEntries";

/**
 * The files written by replies that leave the chat when this message is answered again. The files keep their changes
 * unless the user reverts them.
 */
export function filesOfReplacedReplies(
  chatId: string,
  messageId: string,
  projectRoot: string,
  except: readonly ChatMessage[] = [],
): string[] {
  const { getMessage } = chatStore.getState();
  const ids = [messageId];
  for (const id of ids) ids.push(...(getMessage(chatId, id)?.children_id ?? []));
  const replies = ids.flatMap((id) => getMessage(chatId, id) ?? []).filter(isAssistantMessage);
  const files = replies.filter((reply) => !except.includes(reply)).flatMap(filesWrittenBy);
  return [...new Set(files.map(({ path }) => toRegistryPath(path, projectRoot)))];
}

/** Tells the model which files the replaced replies wrote, since it doesn't see those replies. */
export const describeReplacedReplies = (paths: readonly string[]): string =>
  paths.length
    ? [
        "<system-reminder>",
        `An earlier reply to this message was replaced, so you don't see it. It wrote to these files: ${paths.map((path) => `\`${path}\``).join(", ")}. What the user hasn't taken back is still there: read them first, and don't do again what is done already.`,
        "</system-reminder>",
      ].join("\n")
    : "";
