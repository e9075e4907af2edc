import type { AssistantMessageData, ResponseContentItem } from "../../../contract";
import { chatStore } from "../../chat";

/** Puts the code of a repaired diagram in the place of the one that couldn't be drawn. */
export function writeBackDiagramFix(
  chatId: string,
  messageId: string,
  position: number,
  oldCode: string,
  newCode: string,
): void {
  const { getMessage, replaceAssistantResponseContent } = chatStore.getState();
  const message = getMessage(chatId, messageId);
  if (!message || message.isUser) return;
  const { responseContent } = message.messageData as AssistantMessageData;
  const repaired = withCode(responseContent[position], oldCode, newCode);
  if (!repaired) return;
  void Promise.resolve(
    replaceAssistantResponseContent(chatId, messageId, responseContent.with(position, repaired)),
  ).catch(() => {});
}

function withCode(
  item: ResponseContentItem | undefined,
  oldCode: string,
  newCode: string,
): ResponseContentItem | undefined {
  if (item?.type === "code_block") return { ...item, content: { ...item.content, text: newCode } };
  if (item?.type !== "raw_text" || typeof item.content !== "string" || !item.content.includes(oldCode))
    return undefined;
  return { ...item, content: item.content.replace(oldCode, () => newCode) };
}

export const noteTerminalRun = (chatId: string, messageId: string, position: number): void =>
  void Promise.resolve(
    chatStore.getState().setTerminalCommandHasRun(chatId, messageId, position, true),
  ).catch(() => {});
