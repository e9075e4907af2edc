import type { ProviderMessage } from "../../../../contract";
import { buildChatTitlePrompt, getChatStorage, isDefaultChatTitle } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import { stripAppendedContextSections } from "../../budget/userText";

interface UntitledChat {
  currentPath: string;
  sessionId: string;
  prompt: string;
  /** the chat's name until it has a title */
  placeholder?: string;
}

/** Builds a request for a title from the first message. Undefined if the chat has one or can't be read. */
export async function buildChatTitleMessages({
  currentPath,
  sessionId,
  prompt,
  placeholder,
}: UntitledChat): Promise<ProviderMessage[] | undefined> {
  try {
    const record = await getChatStorage(currentPath).getChatMetadata(sessionId);
    if (record && !isDefaultChatTitle(record.title) && record.title !== placeholder) {
      logger.info(
        LogCategory.RENDERER,
        `Skipping title generation - current title is "${record.title}", not "Chat"`,
      );
      return undefined;
    }
    return [
      {
        role: "system",
        content: "You are a helpful assistant that generates concise, descriptive titles for conversations.",
      },
      { role: "user", content: buildChatTitlePrompt(stripAppendedContextSections(prompt)) },
    ];
  } catch (error) {
    logger.error(LogCategory.RENDERER, "Failed to build chat title prompt: {}", String(error));
    return undefined;
  }
}
