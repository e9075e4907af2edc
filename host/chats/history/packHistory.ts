import type { ChatMessage, ConversationSnapshot } from "../../../contract";
import { PackedList, packItem } from "../../../contract/wire";
import { createPause } from "../../storage/createPause";

const packed = new WeakMap<ChatMessage, Uint8Array>();

/**
 * Makes a history ready to travel. A message is packed once, as long as it stays the same, and a long
 * chat is packed in steps; the window gets the history as if nothing had been done to it.
 */
export async function packHistory(history: ConversationSnapshot): Promise<ConversationSnapshot> {
  const pause = createPause();
  const items: Uint8Array[] = [];
  for (const message of history.messages) {
    let item = packed.get(message);
    if (!item) {
      item = packItem(message);
      packed.set(message, item);
      await pause();
    }
    items.push(item);
  }
  return { ...history, messages: new PackedList(items) as unknown as ChatMessage[] };
}
