import type { ChatMessage } from "../../../../contract";
import { isAssistantMessage } from "../../../chat";
import { type TouchedPath, touchedPathsOfWriteTools } from "../../tools/touchedPaths";
import { type CollectedToolCall, collectToolCallsFromMessages } from "./collectToolCalls";
import { createRegistry, type RegistryEntry, toRegistryPath } from "./registryEntries";
import { parseArtifactRegistry } from "./registryText";

interface MergeOptions {
  priorText?: string;
  projectRoot?: string | null;
}

/** The files that earlier summaries list, and those that were written since. */
export function mergeWrittenFiles(
  files: readonly TouchedPath[],
  { priorText, projectRoot }: MergeOptions = {},
): RegistryEntry[] {
  const registry = createRegistry(projectRoot);
  parseArtifactRegistry(priorText).forEach(registry.add);
  for (const { path, state } of files) registry.add({ path: toRegistryPath(path, projectRoot), state });
  return registry.list();
}

const filesWrittenIn = (calls: readonly CollectedToolCall[]): TouchedPath[] =>
  calls.flatMap(({ name, args, resultText }) => touchedPathsOfWriteTools(name, args, resultText));

export const mergeArtifactRegistry = (
  toolCalls: readonly CollectedToolCall[],
  options?: MergeOptions,
): RegistryEntry[] => mergeWrittenFiles(filesWrittenIn(toolCalls), options);

const writtenFiles = new WeakMap<ChatMessage, TouchedPath[]>();

/** Messages are never changed in place, so each is looked through once. */
export function filesWrittenBy(message: ChatMessage): readonly TouchedPath[] {
  if (!isAssistantMessage(message)) return [];
  const known = writtenFiles.get(message);
  if (known) return known;
  const files = filesWrittenIn(collectToolCallsFromMessages([message]));
  writtenFiles.set(message, files);
  return files;
}
