/*
 * Runs a prompt as a chat turn and turns a failed turn into an exception. The outcome isn't
 * returned by the turn but read from the chat store afterwards, so the wait must come first.
 */
import type { AssistantMessageData } from "../../../contract";
import { chatStore } from "../../chat";
import { handleUserMessage } from "../orchestration/handleUserMessage";
import type { UserTurnRequest } from "../orchestration/types";

export type MainPromptRequest = Pick<
  UserTurnRequest,
  "sessionId" | "userText" | "images" | "useAutoFileSelect" | "currentPath" | "systemPrompt"
>;

/** Runs one prompt with tools. Throws if it failed without any answer; an incomplete answer is accepted. */
export async function executeMainPrompt(request: MainPromptRequest): Promise<void> {
  await handleUserMessage({ ...request, workflowMode: "manual", disableTools: false, sendsTextAlone: true });
  const { getChatStateBySession, getBranchMessages } = chatStore.getState();
  const { hasError, lastErrorMessage } = getChatStateBySession(request.sessionId) ?? {};
  const reply = getBranchMessages(request.sessionId).at(-1)?.messageData as AssistantMessageData | undefined;
  // An error after part of an answer doesn't throw; an error with a missing or empty answer does.
  if (hasError && !reply?.responseContent?.length) throw new Error(lastErrorMessage ?? "No answer");
}
