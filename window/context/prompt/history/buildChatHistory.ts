import type { ChatMessage, ContentBlock, ProviderMessage } from "../../../../contract";
import type { MediaCapabilities } from "../../../catalogue";
import { isAssistantMessage, isUserMessage, type UserMessage } from "../../../chat";
import {
  filesReviewedIn,
  filesWrittenBy,
  mergeWrittenFiles,
} from "../../compaction/registry/mergeArtifactRegistry";
import { type RegistryEntry, registryPathKey } from "../../compaction/registry/registryEntries";
import { renderArtifactRegistry, stripArtifactRegistry } from "../../compaction/registry/registryText";
import { buildConversationSummaryBlock } from "../../compaction/summaryText/conversationSummaryBlock";
import {
  resolveTranscriptCharBudget,
  transcriptBudgetOfChat,
} from "../../compaction/summaryText/transcriptBudget";
import { createPacer, mapInSlices } from "../../pacing";
import type { BranchSelections, HistoryOptions } from "../types";
import { type WrittenReply, writeReply } from "./assistantTurn";
import { condenseLargeToolInputs } from "./condenseToolInputs";
import { dropRegistryRecordedWrites } from "./dropRecordedWrites";
import { elideOldReasoning } from "./elideReasoning";
import { logBranch, logDroppedWrites, logHistory, logReclaimed } from "./historyLog";
import { createMemo } from "./memoized";
import { isFilledText } from "./messageBlocks";
import { asRequest } from "./openRequests";
import { type PromptBranch, readBranch } from "./readBranch";
import { type HistoryReader, userMessageBlocks } from "./userTurn";

/**
 * The shown branch of a chat as the messages of a model request. Give it the store's own messages rather
 * than copies: what was made of a message is kept for as long as the message is the same object.
 */
export async function buildChatHistory(
  messages: readonly ChatMessage[],
  branchSelections?: BranchSelections | null,
  projectPath?: string | null,
  chatId?: string | null,
  mediaCapabilities?: MediaCapabilities | null,
  options: HistoryOptions = {},
): Promise<ProviderMessage[]> {
  if (messages.length === 0) return [];
  const reader = { branchSelections: branchSelections ?? {}, projectPath, chatId, mediaCapabilities };
  const pause = createPacer();
  const branch = readBranch(messages, reader.branchSelections);
  logBranch(branch, messages.length);
  const recorded = await listWrittenFiles(messages, branch, projectPath, options);
  await pause();
  const { replies, history } = await writeBranch(branch, recorded.summarised, reader, options);
  await pause();
  const { messages: built, keptChars } = await shorten(history, recorded);
  logHistory(built, replies, branch, keptChars);
  return built;
}

interface RecordedFiles {
  registryEntries: RegistryEntry[];
  /**
   * The list in two parts, so that the provider's cache outlives each new file: what a summary stands for is
   * named with it, the rest near the end.
   */
  summarised: string;
  since: string;
  projectRoot?: string | null;
}

/** The files that the chat has written, also those whose writing a summary stands for. */
async function listWrittenFiles(
  messages: readonly ChatMessage[],
  { all, anchor, kept, coveredIds }: PromptBranch,
  projectRoot: string | null | undefined,
  { activeAssistantMessageId: activeId, newestText }: HistoryOptions,
): Promise<RecordedFiles> {
  const active =
    (activeId && messages.find(({ id }) => id === activeId)) || kept.findLast(isAssistantMessage);
  const summary =
    active && isAssistantMessage(active) ? active.messageData.intraTurnSummary?.text : undefined;
  const priorText = [anchor?.messageData.compactText, summary].filter((text) => text?.trim()).join("\n\n");
  const files = await mapInSlices(all, filesWrittenBy);
  const known = [...files.flat(), ...filesReviewedIn(newestText)];
  const registryEntries = mergeWrittenFiles(known, { priorText, projectRoot });
  const covered = mergeWrittenFiles(files.filter((_, index) => coveredIds.has(all[index].id)).flat(), {
    priorText: anchor?.messageData.compactText,
    projectRoot,
  });
  const left = new Map(registryEntries.map((entry) => [registryPathKey(entry.path), entry]));
  // Some may have been taken back since.
  const summarised = covered.filter(({ path }) => left.delete(registryPathKey(path)));
  return {
    registryEntries,
    summarised: renderArtifactRegistry(summarised),
    since: renderArtifactRegistry([...left.values()]),
    projectRoot,
  };
}

const userMemo = createMemo<UserMessage, { message?: ProviderMessage }>();

/** The message is the same object each time, unless something about it changed. */
async function writeUserMessage(
  message: UserMessage,
  reader: HistoryReader,
  isRequest = false,
): Promise<ProviderMessage> {
  const { branchSelections, projectPath, chatId, mediaCapabilities } = reader;
  const selected = branchSelections[message.id];
  const key = JSON.stringify([selected, projectPath, chatId, mediaCapabilities, isRequest]);
  const written = userMemo(message, key, () => ({}));
  if (!written.message) {
    const blocks = await userMessageBlocks(message, reader);
    written.message = { role: "user", content: isRequest ? blocks.map(asRequest) : blocks };
  }
  return written.message;
}

async function writeBranch(
  branch: PromptBranch,
  registryText: string,
  reader: HistoryReader,
  options: HistoryOptions,
): Promise<{ history: ProviderMessage[]; replies: WrittenReply[] }> {
  const { anchor, kept, root } = branch;
  const transcriptBudget = transcriptBudgetOfChat(reader.chatId);
  const mostRecent = kept.findLast(isAssistantMessage);
  const newest = kept.findLast(isUserMessage);
  // A call that was answered after its turn has a result that the model hasn't read yet.
  const resumedId = newest?.messageData.toolResultForCallId ? newest.parent_id : undefined;
  // In a turn a question that others precede stays before its answer.
  const isNext = !options.activeAssistantMessageId || kept.find((message) => message !== root) === newest;
  const latest = isNext ? newest : undefined;
  const history: ProviderMessage[] = [];
  const replies: WrittenReply[] = [];
  const write = (message: UserMessage) =>
    writeUserMessage(message, reader, options.requestIds?.has(message.id));
  const pause = createPacer();

  if (anchor) {
    const { compactText, condensedTranscript, transcriptMaxEntries } = anchor.messageData;
    const text = [registryText, stripArtifactRegistry(compactText)].filter(Boolean).join("\n\n");
    const budget = resolveTranscriptCharBudget(transcriptBudget, transcriptMaxEntries);
    const summary = buildConversationSummaryBlock(text, condensedTranscript, budget);
    const blocksOf = async (message: UserMessage | undefined) =>
      message ? ((await write(message)).content as ContentBlock[]) : [];
    const content: ContentBlock[] = [
      ...(await blocksOf(root)),
      { type: "text", text: summary },
      ...(await blocksOf(latest === root ? undefined : latest)),
    ];
    history.push({ role: "user", content: markForCache(content) });
  }
  for (const message of kept) {
    await pause();
    if (anchor && (message === root || message === latest)) continue;
    if (isUserMessage(message)) history.push(await write(message));
    if (!isAssistantMessage(message)) continue;
    const reply = writeReply(message, {
      options,
      transcriptBudget,
      isActiveAssistantTurn: message.id === options.activeAssistantMessageId,
      isMostRecentAssistantTurn: message === mostRecent || message.id === resumedId,
    });
    replies.push(reply);
    history.push(...reply.messages);
  }
  return { history, replies };
}

/** What a summary begins with stays the same for many requests. */
function markForCache(blocks: ContentBlock[]): ContentBlock[] {
  const last = blocks.findLastIndex(isFilledText);
  const block = blocks[last];
  return block?.type === "text"
    ? blocks.with(last, { ...block, cache_control: { type: "ephemeral" } })
    : blocks;
}

/** Leaves out what is on disk or of no more use. */
async function shorten(history: ProviderMessage[], recorded: RecordedFiles) {
  const pause = createPacer();
  const { messages, droppedToolCallIds } = dropRegistryRecordedWrites(history, recorded);
  logDroppedWrites(droppedToolCallIds.length, recorded.registryEntries.length);
  await pause();
  const needsList = droppedToolCallIds.length > 0 && recorded.since !== "";
  const condensed = condenseLargeToolInputs(needsList ? withRegistry(messages, recorded.since) : messages);
  logReclaimed(condensed.condensedToolCallIds.length, condensed.charsReclaimed);
  await pause();
  return elideOldReasoning(condensed.messages);
}

/** Tells the model, with its newest message, of the files whose writing it no longer sees. */
function withRegistry(messages: ProviderMessage[], registryText: string): ProviderMessage[] {
  const last = messages.findLastIndex(({ role }) => role === "user");
  const text: ContentBlock = { type: "text", text: registryText };
  if (last < 0) return [{ role: "user", content: [text] }, ...messages];
  const { content } = messages[last];
  const said: ContentBlock[] = typeof content === "string" ? [{ type: "text", text: content }] : content;
  return messages.with(last, { ...messages[last], content: [...said, text] });
}
