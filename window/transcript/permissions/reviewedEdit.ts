import { chatStore } from "../../chat";
import { fileStateStore } from "../../edits";
import { answerPermission } from "./answerPermission";
import { permissionsOf } from "./permissionStore";

/** What the model reads when the user picked among the changes of its edit. */
export const reviewedEditResult = (filepath: string): string =>
  `Edit to "${filepath}" completed. The user reviewed your changes in a diff viewer and chose which edits to keep. Respect the user's selections - do not attempt to re-apply any changes to this file.`;

/** Whether the user decided on any change of the call's edit; without that there is no selection to keep. */
export function findReviewedEdit(chatId: string, messageId: string, toolCallId: string): string | undefined {
  const { fileDiffs = [] } = fileStateStore.getState().getDiffStateByMessage(chatId, messageId) ?? {};
  const diff = fileDiffs.find(({ diffId }) => diffId.toolCallId === toolCallId);
  return diff && Object.keys(diff.currState ?? {}).length > 0 ? diff.diffId.filepath : undefined;
}

/** After a review of an edit that waits for consent: the selection is the answer. */
export function finishReviewedEdit(chatId: string, messageId: string): void {
  const { getChatStateBySession, updateChatState } = chatStore.getState();
  const { pendingAutoFinalize } = getChatStateBySession(chatId) ?? {};
  if (pendingAutoFinalize?.messageId !== messageId) return;
  updateChatState({ pendingAutoFinalize: null }, chatId);
  const { toolCallId } = pendingAutoFinalize;
  const filepath = findReviewedEdit(chatId, messageId, toolCallId);
  if (filepath === undefined || permissionsOf(chatId).responded.has(toolCallId)) return;
  void answerPermission(chatId, toolCallId, { approved: true, customResult: reviewedEditResult(filepath) });
}
