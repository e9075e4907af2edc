import { chatStore } from "../../chat";
import { reviewedEditResult } from "../../context";
import { fileStateStore } from "../../edits";
import { answerPermission } from "./answerPermission";
import { permissionsOf } from "./permissionStore";

/** The file of the call's edit, if the user has accepted or rejected some of its changes. */
export function findReviewedEdit(chatId: string, messageId: string, toolCallId: string): string | undefined {
  const { fileDiffs = [] } = fileStateStore.getState().getDiffStateByMessage(chatId, messageId) ?? {};
  const diff = fileDiffs.find(({ diffId }) => diffId.toolCallId === toolCallId);
  return diff && Object.keys(diff.currState ?? {}).length > 0 ? diff.diffId.filepath : undefined;
}

/** Called when the user has reviewed an edit that waits for consent: the accepted changes are the answer. */
export async function finishReviewedEdit(chatId: string, messageId: string): Promise<void> {
  const { getChatStateBySession, updateChatState } = chatStore.getState();
  const { pendingAutoFinalize } = getChatStateBySession(chatId) ?? {};
  if (pendingAutoFinalize?.messageId !== messageId) return;
  updateChatState({ pendingAutoFinalize: null }, chatId);
  const { toolCallId } = pendingAutoFinalize;
  // The user can leave the view before the last decision is saved.
  await fileStateStore.getState().decisionsSaved(chatId, messageId);
  const filepath = findReviewedEdit(chatId, messageId, toolCallId);
  if (filepath === undefined || permissionsOf(chatId).responded.has(toolCallId)) return;
  void answerPermission(chatId, toolCallId, { approved: true, customResult: reviewedEditResult(filepath) });
}
