import { getQueuedMessages, pendingPermissions } from "../../context";
import { useGlobalStore } from "../../core";
import { hasContent, type Submission } from "./submission";

/** What happens to a new message while the chat is still generating. */
export type SubmitAction =
  { kind: "enqueue"; dispatchNow: boolean } | { kind: "sendNow" } | { kind: "nothing" };

export function decideWhileGenerating({ chatId, input }: Submission): SubmitAction {
  if (hasContent(input))
    return { kind: "enqueue", dispatchNow: !useGlobalStore.getState().sendCuedMessagesAfterTurn };
  // Sending now would end the call that needs the user's consent, and those after it.
  const mayInterrupt = getQueuedMessages(chatId).length > 0 && !pendingPermissions.asksConsent(chatId);
  return { kind: mayInterrupt ? "sendNow" : "nothing" };
}
