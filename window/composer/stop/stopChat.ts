import { getQueuedMessages, reclaimQueuedIntoComposer } from "../../context";
import { abortSessionWorkflow } from "./abortSessionWorkflow";

/** Stops a chat that the user leaves. Queued messages return to its composer, where the user finds them later. */
export async function stopChat(chatId: string): Promise<void> {
  await reclaimQueuedIntoComposer(chatId, getQueuedMessages(chatId));
  await abortSessionWorkflow(chatId);
}
