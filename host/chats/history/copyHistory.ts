import { createPause } from "../../storage/createPause";
import type { HistoryFile } from "./historyFile";
import type { HistoryState } from "./historyState";
import { StoredMessage } from "./storedMessage";

/** Writes a chat's history for a copy of the chat. What the messages name by its path has another one there. */
export async function copyHistory(
  history: HistoryState,
  to: HistoryFile,
  change: (text: string) => string,
): Promise<void> {
  const pause = createPause();
  const messages: StoredMessage[] = [];
  for (const message of history.messages) {
    const { buffer, byteOffset, length } = message.line;
    const text = Buffer.from(buffer, byteOffset, length).toString();
    const changed = change(text);
    messages.push(changed === text ? message : StoredMessage.fromLine(message.node, Buffer.from(changed)));
    await pause();
  }
  await (await to.prepareRewrite({ ...history, messages })).takePlace();
}
