/*
 * Hands an answer to a chat whose asking turn has ended, by starting a new turn. If the tool call
 * is known and there is a result for it, the result is stored with the call and the model goes on
 * from there in a hidden message. Otherwise the answer is sent as ordinary user text. One entry
 * takes what the host resumed, the other looks up the call in the chat's own messages.
 */
import type {
  AssistantMessageData,
  PermissionRequest,
  PermissionResponse,
  ResumedPermission,
  ToolEventContent,
} from "../../../contract";
import { chatStore, isAssistantMessage, promptInputStore } from "../../chat";
import type { ChatTurnReservation } from "../../context";
import {
  applyToolOutputToMessage,
  askUserAnswersJson,
  orchestrationService,
  toolCallIdOf,
} from "../../engine";

/** Continues a chat after a late answer: the turn that asked is over, so the answer starts a new one. */

type ToolCall = NonNullable<PermissionRequest["toolCall"]>;

const hasContent = ({ userAnswer, userAnswers }: PermissionResponse): boolean =>
  Boolean(userAnswer || userAnswers?.length);

const answersText = ({ userAnswer = "", userAnswers }: PermissionResponse): string =>
  askUserAnswersJson(userAnswer, userAnswers);

/**
 * What both entries need to start the turn; the reservation is passed on unchanged.
 */
interface LateTurn {
  chatId: string;
  projectPath: string;
  admission?: ChatTurnReservation;
  wasStopped?(): boolean;
}

/** The text doesn't repeat the call's result: a command's output would otherwise count as the user's words. */
const GO_ON = "[Your call has ended; its result is above. Go on.]";

async function startTurn(
  { chatId, projectPath, admission, wasStopped }: LateTurn,
  userText: string,
  callId?: string,
): Promise<void> {
  // Asked at the last moment: after a stop during the storing of a result, the result stays but no
  // turn starts.
  if (wasStopped?.()) return;
  await orchestrationService.handleUserMessage({
    sessionId: chatId,
    userText,
    workflowMode: promptInputStore.getState().turnModesOf(chatId).workflowMode,
    currentPath: projectPath,
    admission,
    ...(callId !== undefined && { isHidden: true, toolResultForCallId: callId }),
  });
}

/** Stores the result of the call, and starts a turn in which the model continues. */
async function continueWithResult(
  turn: LateTurn,
  { id, name, args }: ToolCall,
  { success, output, error, ...ended }: NonNullable<ResumedPermission["toolResult"]>,
): Promise<void> {
  // An empty output is kept as it is; only a missing one gets the placeholder.
  const result = success ? (output ?? "[Tool completed]") : (error ?? "Tool execution failed");
  // This must finish before the turn starts, because the hidden message tells the model that the
  // result is above.
  await applyToolOutputToMessage(turn.chatId, id, name, args, result, !success, ended);
  await startTurn(turn, GO_ON, id);
}

export function continueAfterResume(
  turn: LateTurn,
  answer: PermissionResponse,
  { pendingPermission, toolResult }: ResumedPermission,
): Promise<void> {
  const toolCall = pendingPermission?.toolCall;
  // A result from the host wins over the answer's text. With neither, as for a plain denial, this
  // is false and the answer goes out as visible text.
  const result = toolResult ?? (hasContent(answer) && { success: true, output: answersText(answer) });
  return toolCall && result
    ? continueWithResult(turn, toolCall, result)
    : startTurn(turn, visibleText(answer));
}

function visibleText(answer: PermissionResponse): string {
  if (answer.approved) return hasContent(answer) ? answersText(answer) : "[Tool approved]";
  return `The tool was denied${answer.denialReason ? `: ${answer.denialReason}` : ". Please proceed without using that tool or ask for clarification."}`;
}

/** Whether the answer belongs to a question whose turn is over. */
export const isOrphanedAnswer = (chatId: string, answer: PermissionResponse): boolean =>
  answer.approved && hasContent(answer) && !chatStore.getState().getChatStateBySession(chatId)?.isGenerating;

export async function continueOrphan(turn: LateTurn, key: string, answer: PermissionResponse): Promise<void> {
  // The key is the call's id, or the request's id if the request had no call; the latter normally
  // finds nothing here, so the answers are sent as text.
  const call = findToolCall(turn.chatId, key);
  if (call) await continueWithResult(turn, call, { success: true, output: answersText(answer) });
  else await startTurn(turn, spokenAnswers(answer));
}

/**
 * An empty list joins to an empty string, which is why `||` moves on to the single answer.
 */
const spokenAnswers = ({ userAnswer, userAnswers = [] }: PermissionResponse): string =>
  userAnswers.map(({ question, answer }) => `Q: ${question}\nA: ${answer}`).join("\n\n") ||
  userAnswer ||
  "[No answer provided]";

function findToolCall(chatId: string, id: string): ToolCall | undefined {
  const messages = chatStore.getState()._messagesBySession.get(chatId) ?? [];
  // Just the last reply is searched, so a call in an earlier one counts as not found.
  const reply = messages.findLast(isAssistantMessage);
  const { responseContent = [] } = (reply?.messageData ?? {}) as Partial<AssistantMessageData>;
  const events = responseContent.flatMap((item): ToolEventContent[] => {
    if (item.type === "tool_event") return [item.content];
    return item.type === "tool_group" ? item.content.tools.map(({ data }) => data) : [];
  });
  const event = events.find((content) => toolCallIdOf(content) === id);
  if (!event) return undefined;
  const { toolName, payload } = event;
  return {
    id,
    name: toolName || payload?.name || "AskUserQuestion",
    args: payload?.args ?? (payload?.input as ToolCall["args"] | undefined) ?? {},
  };
}
