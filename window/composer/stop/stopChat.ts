import { getQueuedMessages, reclaimQueuedIntoComposer } from "../../context";
import { abortSessionWorkflow } from "./abortSessionWorkflow";

/** For a chat that the user leaves. What waits goes back into the composer, where they find it later. */
export async function stopChat(chatId: string): Promise<void> {
  await reclaimQueuedIntoComposer(chatId, getQueuedMessages(chatId));
  await abortSessionWorkflow(chatId);
}
