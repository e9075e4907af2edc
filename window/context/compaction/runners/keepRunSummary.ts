/*
 * Stores a summary with the reply at which it ends, marked as covering the earlier messages too.
 * The end is found by a tool call's id or, without one, by a message's id. From it follow the
 * calls that count as covered and the place of the cut within the reply. A registry of the files
 * written up to there is put before the summary's text.
 */
import type { RunSummary } from "../../../../contract";
import { isAssistantMessage, useChatStore } from "../../../chat";
import { countTextUnitsBefore, listContextUnits } from "../../budget/contextUnits";
import { callsOfReply } from "../../prompt/history/toolEvents";
import { collectToolCallsFromMessages } from "../registry/collectToolCalls";
import { filesWrittenBy, filesWrittenIn, mergeWrittenFiles } from "../registry/mergeArtifactRegistry";
import { renderArtifactRegistry } from "../registry/registryText";
import { joinParts } from "../workingRules/workingRules";

/**
 * Stores the summary that the host wrote of the older messages while a turn was running. Later turns use it,
 * so those messages needn't be summarised again.
 */
export async function keepRunSummary(
  chatId: string,
  projectRoot: string | null | undefined,
  { text, messageId, toolCallId }: RunSummary,
): Promise<void> {
  const { getBranchMessages, setIntraTurnSummary } = useChatStore.getState();
  const branch = getBranchMessages(chatId);
  const at = branch.findIndex((message) =>
    toolCallId
      ? isAssistantMessage(message) &&
        callsOfReply(message.messageData).some((call) => call.toolCallId === toolCallId)
      : message.id === messageId,
  );
  // If the summary ends at a user's message, it's stored with the reply to that message.
  const reply = branch.slice(Math.max(0, at)).find(isAssistantMessage);
  // Nothing is stored if the end isn't on the current branch or no reply comes at or after it.
  if (at < 0 || !reply) return;
  const { messageData: data } = reply;
  const ids = reply === branch[at] ? callsOfReply(data).map((call) => call.toolCallId) : [];
  const covered = new Set(toolCallId ? ids.slice(0, ids.indexOf(toolCallId) + 1) : ids);
  const units = listContextUnits(data);
  const lastCall = units.findLastIndex(({ toolCallIds }) => toolCallIds.some((id) => covered.has(id)));
  // With calls a, b, c and a summary that ends at b, a and b are covered and the cut comes right
  // after the last unit that holds either. A summary that ends with the whole reply cuts after all
  // its units, and one that ends at a user's message cuts at 0.
  const cutSegmentIndex = toolCallId ? lastCall + 1 : reply === branch[at] ? units.length : 0;
  const written = collectToolCallsFromMessages([reply]).filter((call) => covered.has(call.toolCallId));
  // Earlier messages count in full, but this reply only with its covered calls. The order matters,
  // because a later entry can remove or add a file again.
  const files = [
    ...branch.slice(0, branch.indexOf(reply)).flatMap(filesWrittenBy),
    ...filesWrittenIn(written),
  ];
  await setIntraTurnSummary(chatId, reply.id, {
    text: joinParts(renderArtifactRegistry(mergeWrittenFiles(files, { projectRoot })), text),
    coversEarlier: true,
    coveredToolCallIds: [...covered],
    cutSegmentIndex,
    cutTextSegmentCount: countTextUnitsBefore(data, cutSegmentIndex),
    createdAt: new Date().toISOString(),
  });
}
