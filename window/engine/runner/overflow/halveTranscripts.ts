/*
 * Halves the chat's limit for the transcripts in summaries, which the ladder may repeat for up to
 * eight rounds.
 */
import { chatStore, isAssistantMessage, isCompactMessage } from "../../../chat";
import { resolveTranscriptCharBudget } from "../../../context";
import type { TurnCall } from "../turnCall";

/** Summaries carry a transcript of the work that they stand for; it gets half the room it had. */
export async function halveTranscripts({ chatId }: TurnCall): Promise<boolean> {
  const { getChatStateBySession, getBranchMessages, setCompactTranscriptMaxEntries } = chatStore.getState();
  const branch = getBranchMessages(chatId);
  const newestSummary = branch.findLast(isCompactMessage);
  const hasSummaryInReply = branch.some(
    (message) => isAssistantMessage(message) && message.messageData.intraTurnSummary,
  );
  // With no summary in the branch there is no transcript to shorten.
  if (!newestSummary && !hasSummaryInReply) return false;
  const room = resolveTranscriptCharBudget(
    getChatStateBySession(chatId)?.compactTranscriptMaxEntries,
    newestSummary?.messageData.transcriptMaxEntries,
  );
  if (room <= 0) return false;
  // Rounds down, so 5 becomes 2 and 1 becomes 0; once the resolved room is 0, the check above ends
  // the halving.
  await setCompactTranscriptMaxEntries(chatId, Math.floor(room / 2));
  return true;
}
