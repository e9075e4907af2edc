import type { ProviderMessage } from "../../../../contract";
import { toolResultContentForHistory } from "../../tools/historyResult";
import { editLabel } from "../text/editLabel";
import { getChatTextContent } from "../text/messageText";
import { attachReasoningToLastAssistant } from "../text/reasoning";
import type { ReplyHistory } from "./replyHistory";
import { extractToolEventsFromSegments, type ReplyToolEvent } from "./toolEvents";

export const formatPriorToolUseBlock = (name: string, id: string, args: string, result: string): string =>
  [
    `<prior_tool_use by="assistant" tool="${name}" id="${id}">`,
    "<args>",
    args,
    "</args>",
    "<result>",
    result,
    "</result>",
    "</prior_tool_use>",
  ].join("\n");

/** For old replies whose calls have no ids: the calls are told in words. */
export function emitLegacyToolHistory(reply: ReplyHistory): ProviderMessage[] {
  const { message, summaryBlock, coveredIds } = reply;
  const calls = extractToolEventsFromSegments(message.messageData.responseContent ?? []);
  const text = getChatTextContent(message, null, {
    condensed: reply.condensedAssistantText,
    excludeToolContent: true,
    condenseFileEdits: true,
    labelEdit: (edit) => editLabel(message.id, edit),
    intraTurnCoveredIds: coveredIds,
  });
  const assistant = (content: string): ProviderMessage[] =>
    content.trim() ? [{ role: "assistant", content }] : [];
  const told = calls.map((call) => describeCall(call, reply)).join("\n");
  return attachReasoningToLastAssistant(
    [...assistant(summaryBlock), { role: "user", content: told }, ...assistant(text)],
    message.messageData,
  );
}

function describeCall(call: ReplyToolEvent, { coveredIds, keepFullToolCallIds }: ReplyHistory): string {
  const { toolCallId, name, args, result = "", evicted, isError } = call;
  const isCovered = coveredIds.has(toolCallId);
  const content = toolResultContentForHistory({
    toolName: name,
    args: parseArgs(args),
    resultPayload: result,
    keepFull: !isCovered && keepFullToolCallIds.has(toolCallId),
    isCovered,
    evicted,
    isError,
  });
  return formatPriorToolUseBlock(name, toolCallId, args, content);
}

export function parseArgs(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return {};
  }
}
