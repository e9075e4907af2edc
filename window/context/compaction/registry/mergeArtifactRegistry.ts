import type { ChatMessage } from "../../../../contract";
import { type AssistantMessage, isAssistantMessage, isUserMessage, type UserMessage } from "../../../chat";
import { callsOfReply } from "../../prompt/history/toolEvents";
import { type TouchedPath, touchedPathsOfWriteTools } from "../../tools/touchedPaths";
import { type CollectedToolCall, collectToolCallsFromMessages } from "./collectToolCalls";
import { createRegistry, type RegistryEntry, toRegistryPath } from "./registryEntries";
import { parseArtifactRegistry } from "./registryText";
import { newsOfCall, readReview } from "./takenBack";

/** A file that the chat wrote. It's "reverted" once the user has reverted the change. */
export type WrittenFile = TouchedPath | { path: string; state: "reverted" };

/** The reverted and restored files that a text for the model mentions. */
const filesReviewedIn = (text = ""): WrittenFile[] =>
  readReview(text).map(({ path, isPutBack }) => ({ path, state: isPutBack ? "modified" : "reverted" }));

/** The reverted and restored files that a user's message mentions, in any version of an edited message. */
const reviewedIn = ({ messageData }: UserMessage): WrittenFile[] =>
  Object.values(messageData.variants).flatMap(({ llmTextOverride }) => filesReviewedIn(llmTextOverride));

interface MergeOptions {
  priorText?: string;
  projectRoot?: string | null;
}

/** Joins the files that earlier summaries list with those written since. */
export function mergeWrittenFiles(
  files: readonly WrittenFile[],
  { priorText, projectRoot }: MergeOptions = {},
): RegistryEntry[] {
  const registry = createRegistry(projectRoot);
  parseArtifactRegistry(priorText).forEach(registry.add);
  for (const { path, state } of files)
    if (state === "reverted") registry.remove(toRegistryPath(path, projectRoot));
    else registry.add({ path: toRegistryPath(path, projectRoot), state });
  return registry.list();
}

export const filesWrittenIn = (calls: readonly CollectedToolCall[]): TouchedPath[] =>
  calls.flatMap(({ name, args, resultText }) => touchedPathsOfWriteTools(name, args, resultText));

export const mergeArtifactRegistry = (
  toolCalls: readonly CollectedToolCall[],
  options?: MergeOptions,
): RegistryEntry[] => mergeWrittenFiles(filesWrittenIn(toolCalls), options);

function filesOfReply(message: AssistantMessage): WrittenFile[] {
  const calls = new Map(collectToolCallsFromMessages([message]).map((call) => [call.toolCallId, call]));
  const inOrder = callsOfReply(message.messageData).flatMap((event) => {
    const call = calls.get(event.toolCallId);
    calls.delete(event.toolCallId);
    return [
      ...filesWrittenIn(call ? [call] : []),
      ...filesReviewedIn(
        newsOfCall(event)
          .map((one) => `${one}\n\n`)
          .join(""),
      ),
    ];
  });
  return [...inOrder, ...filesWrittenIn([...calls.values()])];
}

const writtenFiles = new WeakMap<ChatMessage, WrittenFile[]>();

/** The files that a message wrote. Messages never change in place, so the result is stored. */
export function filesWrittenBy(message: ChatMessage): readonly WrittenFile[] {
  const known = writtenFiles.get(message);
  if (known) return known;
  const files = isAssistantMessage(message)
    ? filesOfReply(message)
    : isUserMessage(message)
      ? reviewedIn(message)
      : [];
  writtenFiles.set(message, files);
  return files;
}
