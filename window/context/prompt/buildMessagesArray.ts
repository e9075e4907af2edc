/*
 * Assembles a manual turn's request in the order the model reads it: the system prompt, the
 * earlier messages, then the new user message.
 */
import type { ProviderMessage } from "../../../contract";
import { LogCategory, LogLevel, logger } from "../../core";
import { buildUserPrompt } from "./buildUserPrompt";
import { buildChatHistory } from "./history/buildChatHistory";
import { asRequest } from "./history/openRequests";
import { buildSystemPrompt } from "./system/buildSystemPrompt";
import type { ManualTurn } from "./types";

/** Builds all messages of a manual turn. */
export async function buildMessagesArray(turn: ManualTurn): Promise<ProviderMessage[]> {
  const { currentPath, chatId, chatHistory, branchSelections, mediaCapabilities, hasTools } = turn;
  // An empty systemPrompt is sent as it is, since the default is built just for null or undefined.
  // The history is awaited before the user's prompt is built.
  const messages: ProviderMessage[] = [
    { role: "system", content: turn.systemPrompt ?? buildSystemPrompt(turn) },
    ...(await buildChatHistory(chatHistory, branchSelections, currentPath, chatId, mediaCapabilities, {
      hasTools,
    })),
    { role: "user", content: (await buildUserPrompt(turn)).map(asRequest) },
  ];
  // Measuring serialises block content, which is costly with inline images, so it runs just when
  // debug logging is on.
  if (logger.isEnabled(LogLevel.DEBUG, LogCategory.CHAT)) {
    const lengths = messages.map(({ content }) =>
      typeof content === "string" ? content.length : JSON.stringify(content).length,
    );
    const total = lengths.reduce((sum, length) => sum + length, 0);
    logger.debug(
      LogCategory.CHAT,
      "[PromptBuilder] buildMessagesArray: {} messages, {} total chars",
      messages.length,
      total,
    );
  }
  return messages;
}
