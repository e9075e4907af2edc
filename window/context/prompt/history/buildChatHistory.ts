import type { ChatMessage, ProviderMessage } from "../../../../contract";
import type { MediaCapabilities } from "../../../catalogue";
import { isAssistantMessage, isUserMessage, type UserMessage } from "../../../chat";
import { buildConversationSummaryBlock } from "../../compaction/summaryText/conversationSummaryBlock";
import { createPacer } from "../../pacing";
import type { BranchSelections, HistoryOptions } from "../types";
import { writeReply } from "./assistantTurn";
import { logHistory } from "./historyLog";
import { selectFullParts } from "./keptResults";
import { createMemo } from "./memoized";
import { asRequest } from "./openRequests";
import { type PromptBranch, readBranch } from "./readBranch";
import { type HistoryReader, userMessageBlocks } from "./userTurn";

/**
 * Builds a model request's messages from the shown branch. The summarised part consists of the summary and as many of
 * the user's own messages as fit. All other messages stay as they were first sent, and only the last two turns can
 * differ from the previous request. Pass the store's own messages rather than copies, since results are stored for each
 * message object.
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
  const { hasTools } = options;
  const reader = {
    branchSelections: branchSelections ?? {},
    projectPath,
    chatId,
    mediaCapabilities,
    hasTools,
  };
  const branch = readBranch(messages, reader.branchSelections);
  const { all, earlier, kept } = branch;
  const full = selectFullParts(all.filter(isAssistantMessage), options);

  const history: ProviderMessage[] = [];
  const pause = createPacer();
  const write = async (part: readonly ChatMessage[]) => {
    for (const message of part) {
      await pause();
      if (isUserMessage(message))
        history.push(await writeUserMessage(message, reader, options.requestIds?.has(message.id)));
      else if (isAssistantMessage(message)) history.push(...writeReply(message, full));
    }
  };
  await write(earlier);
  history.push(...writeSummary(branch));
  await write(kept);
  logHistory(history, branch, messages.length);
  return history;
}

const userMemo = createMemo<UserMessage, { message?: ProviderMessage }>();

/** Returns the same object until the message changes. */
async function writeUserMessage(
  message: UserMessage,
  reader: HistoryReader,
  isRequest = false,
): Promise<ProviderMessage> {
  const { branchSelections, projectPath, chatId, mediaCapabilities, hasTools } = reader;
  const selected = branchSelections[message.id];
  const key = JSON.stringify([selected, projectPath, chatId, mediaCapabilities, hasTools, isRequest]);
  const written = userMemo(message, key, () => ({}));
  if (!written.message) {
    const blocks = await userMessageBlocks(message, reader);
    const content = isRequest ? blocks.map(asRequest) : blocks;
    written.message = { role: "user", content, messageId: message.id };
  }
  return written.message;
}

function writeSummary({ anchor }: PromptBranch): ProviderMessage[] {
  if (!anchor) return [];
  const { compactText, condensedTranscript } = anchor.messageData;
  const text = buildConversationSummaryBlock(compactText, condensedTranscript);
  // The beginning of a chat stays the same for many requests, so the provider is asked to cache it.
  return [{ role: "user", content: [{ type: "text", text, cache_control: { type: "ephemeral" } }] }];
}
