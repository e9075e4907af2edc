import { getQueuedMessages, reclaimQueuedIntoComposer } from "../../context";
import { abortSessionWorkflow } from "./abortSessionWorkflow";

/** Stops a chat that the user leaves. Waiting messages go back into its composer, where they find them later. */
export async function stopChat(chatId: string): Promise<void> {
  await reclaimQueuedIntoComposer(chatId, getQueuedMessages(chatId));
  await abortSessionWorkflow(chatId);
}
