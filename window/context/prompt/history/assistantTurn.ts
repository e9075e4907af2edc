import type { FileEditContent, ProviderMessage } from "../../../../contract";
import type { AssistantMessage } from "../../../chat";
import {
  coveredToolCallIdsOf,
  intraTurnSummaryBlock,
} from "../../compaction/summaryText/conversationSummaryBlock";
import { needs } from "../../needs";
import { editLabel, isProposal } from "../text/editLabel";
import { getChatTextContent } from "../text/messageText";
import { reasoningField } from "../text/reasoning";
import type { HistoryOptions } from "../types";
import { buildKeepFullToolCallIds, type TurnPlace } from "./keptResults";
import { emitLegacyToolHistory } from "./legacyReply";
import { createMemo } from "./memoized";
import { emitNativeToolHistory } from "./nativeReply";
import { emitRawReply, isSentRaw } from "./rawReply";
import type { ReplyHistory } from "./replyHistory";
import { listReplyCalls } from "./toolEvents";

export interface WrittenReply {
  messages: ProviderMessage[];
  /** how many results went whole */
  keptFull: number;
  isLegacy: boolean;
}

interface ReplyContext extends TurnPlace {
  options: HistoryOptions;
  transcriptBudget?: number;
}

const memo = createMemo<AssistantMessage, WrittenReply>();

const proposalsIn = ({ messageData }: AssistantMessage): FileEditContent[] =>
  messageData.responseContent.flatMap((segment) =>
    segment.type === "file_edit" && isProposal(segment.content) ? segment.content : [],
  );

/** A reply as the model reads it. Only what changed since the last time is written anew. */
export function writeReply(message: AssistantMessage, context: ReplyContext): WrittenReply {
  const { options, isActiveAssistantTurn, isMostRecentAssistantTurn, transcriptBudget } = context;
  const { stripToolResults = false, activeAssistantMessageId, activeTailFloor } = options;
  const key = [
    isActiveAssistantTurn,
    isMostRecentAssistantTurn,
    stripToolResults,
    Boolean(activeAssistantMessageId),
    isActiveAssistantTurn && options.unfoldActiveTrailingText,
    isActiveAssistantTurn && activeTailFloor?.budgetTokens,
    message.messageData.intraTurnSummary && transcriptBudget,
    ...proposalsIn(message).map(({ filepath }) => needs.editOutcome(message.id, filepath)),
  ].join();
  return memo(message, key, () => write(message, context));
}

function write(message: AssistantMessage, context: ReplyContext): WrittenReply {
  const { options, isActiveAssistantTurn, transcriptBudget } = context;
  const { messageData: data } = message;
  const reply: ReplyHistory = {
    message,
    keepFullToolCallIds: buildKeepFullToolCallIds(data, { ...options, ...context }),
    coveredIds: coveredToolCallIdsOf(data),
    summaryBlock: intraTurnSummaryBlock(data, transcriptBudget),
    condensedAssistantText:
      Boolean(options.stripToolResults && options.activeAssistantMessageId) && !isActiveAssistantTurn,
    unfoldTrailingText: Boolean(options.unfoldActiveTrailingText) && isActiveAssistantTurn,
  };
  const written = (messages: ProviderMessage[], isLegacy = false): WrittenReply => ({
    messages,
    keptFull: reply.keepFullToolCallIds.size,
    isLegacy,
  });
  if (isSentRaw(data)) return written(emitRawReply(reply));
  if (listReplyCalls(data.responseContent).length > 0) {
    const native = emitNativeToolHistory(reply);
    return native ? written(native) : written(emitLegacyToolHistory(reply), true);
  }
  const content = getChatTextContent(message, null, {
    condensed: reply.condensedAssistantText,
    condenseFileEdits: true,
    labelEdit: (edit) => editLabel(message.id, edit),
    intraTurnCoveredIds: reply.coveredIds,
  });
  return written(content.trim() ? [{ role: "assistant", content, ...reasoningField(data) }] : []);
}
