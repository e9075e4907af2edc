import { getQueuedMessages, reclaimQueuedIntoComposer } from "../../context";
import { abortSessionWorkflow } from "./abortSessionWorkflow";

/** For a chat that the user leaves. What waits goes back into the composer first, or it would be the chat's next turn. */
export async function stopChat(chatId: string): Promise<void> {
  await reclaimQueuedIntoComposer(chatId, getQueuedMessages(chatId));
  await abortSessionWorkflow(chatId);
}
