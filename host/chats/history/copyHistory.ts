import { createPause } from "../../storage/createPause";
import type { HistoryFile } from "./historyFile";
import type { HistoryState } from "./historyState";
import { StoredMessage } from "./storedMessage";

/** Writes a chat's history for a copy of the chat. Long tool results are named by their path, which changes. */
export async function copyHistory(
  history: HistoryState,
  to: HistoryFile,
  oldFolder: string,
  newFolder: string,
): Promise<void> {
  const pause = createPause();
  const messages: StoredMessage[] = [];
  for (const message of history.messages) {
    const line = Buffer.from(message.line.buffer, message.line.byteOffset, message.line.length);
    messages.push(
      line.includes(oldFolder)
        ? StoredMessage.fromLine(message.node, Buffer.from(line.toString().replaceAll(oldFolder, newFolder)))
        : message,
    );
    await pause();
  }
  await (await to.prepareRewrite({ ...history, messages })).takePlace();
}
