/*
 * Finds the part of a stored reply that holds a given block of code and hands the change to the
 * chat store: repaired diagram code, or the mark that a command was run. Failures of the store are
 * swallowed, so callers learn nothing of them.
 */
import type { AssistantMessageData, ResponseContentItem } from "../../../contract";
import { chatStore } from "../../chat";
import { isSameCode } from "./codeInText";

/** Stores in the reply what the user did with its blocks of code. */

const partsOf = (chatId: string, messageId: string): readonly ResponseContentItem[] => {
  const message = chatStore.getState().getMessage(chatId, messageId);
  return message && !message.isUser ? (message.messageData as AssistantMessageData).responseContent : [];
};

/** Replaces the code of a diagram that couldn't be drawn with the repaired code. */
export function writeBackDiagramFix(
  chatId: string,
  messageId: string,
  oldCode: string,
  newCode: string,
): void {
  const parts = partsOf(chatId, messageId);
  // Only the first part that contains the old code is changed. If none does, the position is -1,
  // `parts[-1]` is undefined and nothing is stored.
  const position = parts.findIndex((part) => withCode(part, oldCode, newCode));
  const repaired = parts[position] && withCode(parts[position], oldCode, newCode);
  if (!repaired) return;
  void Promise.resolve(
    chatStore.getState().replaceAssistantResponseContent(chatId, messageId, parts.with(position, repaired)),
  ).catch(() => {});
}

function withCode(
  item: ResponseContentItem,
  oldCode: string,
  newCode: string,
): ResponseContentItem | undefined {
  if (item.type === "code_block")
    return isSameCode(item.content.text, oldCode)
      ? { ...item, content: { ...item.content, text: newCode } }
      : undefined;
  if (item.type !== "raw_text" || typeof item.content !== "string") return undefined;
  const place = findCode(item.content, oldCode);
  if (!place) return undefined;
  // The first line already stands behind its indent, so only later lines get it: with two blanks,
  // `a\nb` becomes `a\n  b`.
  const indented = newCode.replaceAll("\n", `\n${place.indent}`);
  return { ...item, content: item.content.slice(0, place.start) + indented + item.content.slice(place.end) };
}

/** Finds a block's code in the text, where it's indented if it stands in a list. */
function findCode(text: string, code: string) {
  // Signs such as `[` or `(` are escaped, so that the code is matched literally.
  const lines = code.split("\n").map((line) => line.replace(/[.*+?^${}()|[\]\\]/g, "\\$&"));
  // Later lines must repeat the indent captured before the first one, except empty lines, which
  // must be empty in the text too.
  const pattern = lines.map((line, index) => (index > 0 && line ? `\\k<indent>${line}` : line)).join("\n");
  const found = new RegExp(`^(?<indent>[ \\t]*)(?<code>${pattern})`, "m").exec(text);
  const indent = found?.groups?.indent;
  if (!found || indent === undefined) return undefined;
  return { start: found.index + indent.length, end: found.index + found[0].length, indent };
}

export function noteTerminalRun(chatId: string, messageId: string, command: string): void {
  const parts = partsOf(chatId, messageId);
  const own = parts.findIndex(
    (part) => part.type === "terminal_command" && isSameCode(part.content.text, command),
  );
  const [firstLine] = command.trim().split("\n");
  // Only the trimmed first line is searched in texts, as a list may have indented the others. A
  // separately stored command that matches as a whole takes precedence.
  const position =
    own < 0 ? parts.findIndex((part) => part.type === "raw_text" && part.content.includes(firstLine)) : own;
  void Promise.resolve(
    chatStore.getState().setTerminalCommandHasRun(chatId, messageId, position, true, command),
  ).catch(() => {});
}
