import type {
  AssistantMessageData,
  PermissionRequest,
  PermissionResponse,
  ResumedPermission,
  ToolEventContent,
} from "../../../contract";
import { chatStore, isAssistantMessage, promptInputStore } from "../../chat";
import {
  applyToolOutputToMessage,
  askUserAnswersJson,
  orchestrationService,
  toolCallIdOf,
} from "../../engine";

/** Answers whose turn is gone go on in a turn of their own. */

type ToolCall = NonNullable<PermissionRequest["toolCall"]>;

const hasContent = ({ userAnswer, userAnswers }: PermissionResponse): boolean =>
  Boolean(userAnswer || userAnswers?.length);

const answersText = ({ userAnswer = "", userAnswers }: PermissionResponse): string =>
  askUserAnswersJson(userAnswer, userAnswers);

function startTurn(chatId: string, projectPath: string, userText: string, callId?: string): Promise<string> {
  return orchestrationService.handleUserMessage({
    sessionId: chatId,
    userText,
    workflowMode: promptInputStore.getState().getInput(chatId).workflowMode,
    currentPath: projectPath,
    ...(callId !== undefined && { isHidden: true, toolResultForCallId: callId }),
  });
}

/** The model reads the result of its call and goes on. */
function continueWithResult(
  chatId: string,
  projectPath: string,
  { id, name, args }: ToolCall,
  text: string,
  isError = false,
): Promise<string> {
  applyToolOutputToMessage(chatId, id, name, args, text, isError);
  return startTurn(chatId, projectPath, text, id);
}

function resultText({ success, output, error }: NonNullable<ResumedPermission["toolResult"]>): string {
  if (!success) return error ?? "Tool execution failed";
  return typeof output === "string" ? output : JSON.stringify(output ?? "[Tool completed]");
}

export async function continueAfterResume(
  chatId: string,
  projectPath: string,
  answer: PermissionResponse,
  { approved, pendingPermission, toolResult }: ResumedPermission,
): Promise<void> {
  const toolCall = pendingPermission?.toolCall;
  if (approved && toolCall && (toolResult || hasContent(answer))) {
    const text = toolResult ? resultText(toolResult) : answersText(answer);
    await continueWithResult(chatId, projectPath, toolCall, text, toolResult?.success === false);
    return;
  }
  await startTurn(chatId, projectPath, visibleText(answer));
}

function visibleText(answer: PermissionResponse): string {
  if (answer.approved) return hasContent(answer) ? answersText(answer) : "[Tool approved]";
  return `The tool was denied${answer.denialReason ? `: ${answer.denialReason}` : ". Please proceed without using that tool or ask for clarification."}`;
}

/** An answered question that no turn waits for. */
export const isOrphanedAnswer = (chatId: string, answer: PermissionResponse): boolean =>
  answer.approved && hasContent(answer) && !chatStore.getState().getChatStateBySession(chatId)?.isGenerating;

export async function continueOrphan(
  chatId: string,
  projectPath: string,
  key: string,
  answer: PermissionResponse,
): Promise<void> {
  const call = findToolCall(chatId, key);
  if (call) await continueWithResult(chatId, projectPath, call, answersText(answer));
  else await startTurn(chatId, projectPath, spokenAnswers(answer));
}

const spokenAnswers = ({ userAnswer, userAnswers = [] }: PermissionResponse): string =>
  userAnswers.map(({ question, answer }) => `Q: ${question}\nA: ${answer}`).join("\n\n") ||
  userAnswer ||
  "[No answer provided]";

function findToolCall(chatId: string, id: string): ToolCall | undefined {
  const messages = chatStore.getState()._messagesBySession.get(chatId) ?? [];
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
