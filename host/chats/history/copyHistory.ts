import { createPause } from "../../async/createPause";
import type { HistoryFile } from "./historyFile";
import type { HistoryState } from "./historyState";
import { StoredMessage } from "./storedMessage";

/**
 * Writes the history of a chat into the file of its copy. `change` gets each message as JSON text, and returns it with
 * the paths of the copy.
 */
export async function copyHistory(
  history: HistoryState,
  to: HistoryFile,
  change: (text: string) => string,
): Promise<void> {
  const messages = await changeMessages(history.messages, change);
  await (await to.prepareRewrite({ ...history, messages })).takePlace();
}

/** Replaces old paths and chat ids in a history's file. The file is only written if something changed. */
export async function changeHistory(file: HistoryFile, change: (text: string) => string): Promise<void> {
  const history = await file.read();
  const messages = await changeMessages(history.messages, change);
  if (messages.some((message, index) => message !== history.messages[index]))
    await (await file.prepareRewrite({ ...history, messages })).takePlace();
}

async function changeMessages(
  before: StoredMessage[],
  change: (text: string) => string,
): Promise<StoredMessage[]> {
  const pause = createPause();
  const messages: StoredMessage[] = [];
  for (const message of before) {
    const { buffer, byteOffset, length } = message.line;
    const text = Buffer.from(buffer, byteOffset, length).toString();
    const changed = change(text);
    messages.push(changed === text ? message : StoredMessage.fromLine(message.node, Buffer.from(changed)));
    await pause();
  }
  return messages;
}
