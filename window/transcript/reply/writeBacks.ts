import type { AssistantMessageData } from "../../../contract";
import { chatStore } from "../../chat";

/** Puts a repaired diagram in the place of the one that couldn't be drawn. */
export function writeBackDiagramFix(chatId: string, messageId: string, position: number, text: string): void {
  const { getMessage, replaceAssistantResponseContent } = chatStore.getState();
  const message = getMessage(chatId, messageId);
  if (!message || message.isUser) return;
  const { responseContent } = message.messageData as AssistantMessageData;
  const item = responseContent[position];
  if (item?.type !== "code_block" || item.content.language.toLowerCase() !== "mermaid") return;
  const repaired = { ...item, content: { ...item.content, text } };
  void Promise.resolve(
    replaceAssistantResponseContent(chatId, messageId, responseContent.with(position, repaired)),
  ).catch(() => {});
}

export const noteTerminalRun = (chatId: string, messageId: string, position: number): void =>
  void Promise.resolve(
    chatStore.getState().setTerminalCommandHasRun(chatId, messageId, position, true),
  ).catch(() => {});
