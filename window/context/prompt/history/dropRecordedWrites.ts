/*
 * Removes earlier file-writing calls and their results from a history when the registry already
 * lists the files they touched. One pass collects the write calls and the ids of failed results,
 * the registry decides which calls may go, and a second pass rebuilds the messages without them.
 * Unlike a condensed call, a dropped one leaves no note behind.
 */
import type { ProviderMessage } from "../../../../contract";
import { type RegistryEntry, registryPathKey } from "../../compaction/registry/registryEntries";
import { parseArtifactRegistry } from "../../compaction/registry/registryText";
import { isFileWriteToolName, touchedPathsOfWriteTools } from "../../tools/touchedPaths";
import { blocksOf, rebuildMessage, type ToolUseBlock } from "./messageBlocks";

interface RecordedFiles {
  registryEntries?: readonly RegistryEntry[];
  registryText?: string;
  projectRoot?: string | null;
}

/**
 * Leaves out earlier calls that wrote files which the registry lists: the text they wrote is on disk. The
 * last such call stays, since the model goes on from it.
 */
export function dropRegistryRecordedWrites(
  messages: ProviderMessage[],
  { registryEntries, registryText, projectRoot }: RecordedFiles,
): { messages: ProviderMessage[]; droppedToolCallIds: string[] } {
  // An empty list counts as missing, so the registry text is parsed then too.
  const entries = registryEntries?.length ? registryEntries : parseArtifactRegistry(registryText);
  // Both sides of the comparison go through the same key function with the same root, so that
  // differently written paths can match.
  const recorded = new Set(entries.map(({ path }) => registryPathKey(path, projectRoot)));
  const writes: ToolUseBlock[] = [];
  const failed = new Set<string>();
  for (const message of messages)
    for (const block of blocksOf(message)) {
      if (block.type === "tool_use" && isFileWriteToolName(block.name)) writes.push(block);
      if (block.type === "tool_result" && block.is_error === true) failed.add(block.tool_use_id);
    }

  // A call that touched two files stays if just one is listed. The length check matters because
  // `every` is true for an empty list, which would otherwise drop failed calls and those without
  // known paths.
  const isRecorded = ({ id, name, input }: ToolUseBlock): boolean => {
    const touched = failed.has(id) ? [] : touchedPathsOfWriteTools(name, input);
    return (
      touched.length > 0 && touched.every(({ path }) => recorded.has(registryPathKey(path, projectRoot)))
    );
  };
  const dropped = new Set(
    writes
      .slice(0, -1)
      .filter(isRecorded)
      .map(({ id }) => id),
  );
  // An id can occur again later; the call that stays has the last word.
  dropped.delete(writes.at(-1)?.id ?? "");
  if (dropped.size === 0) return { messages, droppedToolCallIds: [] };
  return { messages: withoutCalls(messages, dropped), droppedToolCallIds: [...dropped] };
}

/**
 * Call and result must go together, since providers reject one without the other.
 */
function withoutCalls(messages: ProviderMessage[], ids: ReadonlySet<string>): ProviderMessage[] {
  return messages.flatMap((message) => {
    const blocks = blocksOf(message);
    const kept = blocks.filter(
      (block) =>
        !(block.type === "tool_use" && ids.has(block.id)) &&
        !(block.type === "tool_result" && ids.has(block.tool_use_id)),
    );
    return kept.length === blocks.length ? message : (rebuildMessage(message, kept) ?? []);
  });
}
