/*
 * Adds the message that starts a turn to the chat and returns its id with the text that the model
 * gets. For a visible message, that text may be extended with reminders and news about background
 * tasks. Unanswered calls are noted and the chat is shortened before the message is added, so both
 * steps work on the earlier history. Hidden messages, tool results and texts that are sent alone
 * skip some of these steps.
 */
import type { ChatMessage, PermissionMode } from "../../../contract";
import { chatStore } from "../../chat";
import { modelLabelForSession, withReminders } from "../../context";
import { clearCompletedReviewSnapshots } from "../../edits";
import { noteUnanswered } from "../reply/noteUnanswered";
import { runPreTurnContextHousekeeping } from "./housekeeping";
import { withTaskNews } from "./taskNotifications";
import type { TurnInput } from "./turnInput";
import type { UserTurnRequest } from "./types";

/** Shortens the chat if necessary, then adds the user's message. Returns the message's text for the model. */
export async function addUserTurn(
  request: UserTurnRequest,
  input: TurnInput,
  { projectPath, turnToken, mode }: { projectPath: string; turnToken: string; mode?: PermissionMode },
): Promise<{ messageId: string; modelText: string }> {
  const { sessionId: chatId, isHidden, toolResultForCallId, sendsTextAlone } = request;
  const { updateChatState, addUserMessage, getBranchMessages } = chatStore.getState();
  const isVisible = !isHidden && !toolResultForCallId;
  // Makes the text available in the chat's state before the slower steps below.
  if (!isHidden) updateChatState({ pendingUserTurn: { text: input.text } }, chatId);
  if (!isHidden) await noteUnanswered(chatId, turnToken);
  if (!sendsTextAlone) await runPreTurnContextHousekeeping(chatId, projectPath);
  // Not awaited, so the turn doesn't wait for this cleanup.
  if (isVisible) void clearCompletedReviewSnapshots(chatId);
  // An empty override falls back to the text that the user sees.
  const text = input.llmTextOverride || input.text;
  // A callback, since withTaskNews supplies the news. The branch is read before the message is
  // added, so the reminders are computed from the earlier messages.
  const add = async (news: string[]) => {
    const modelText =
      isVisible && !sendsTextAlone
        ? await withReminders({ chatId, turnToken }, projectPath, text, getBranchMessages(chatId), mode, news)
        : [...news, text].join("\n\n");
    // The model's text is stored separately only if it differs from the visible text.
    const message: ChatMessage = await addUserMessage(chatId, {
      ...input,
      llmTextOverride: modelText === input.text ? undefined : modelText,
      isHidden,
      toolResultForCallId,
      mcpResourceContext: request.mcpResourceContext,
      fileMentionContext: request.fileMentionContext,
      modelLabel: modelLabelForSession(chatId),
      turnToken,
      sentAs: request.sentAs,
    });
    return { messageId: message.id, modelText };
  };
  // These turns get an empty list of news and bypass withTaskNews.
  const isAlone = sendsTextAlone || toolResultForCallId || request.workflowMode === "manual";
  return isAlone ? add([]) : withTaskNews(chatId, turnToken, add);
}
