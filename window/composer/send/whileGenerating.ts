import { getQueuedMessages } from "../../context";
import { useGlobalStore } from "../../core";
import { hasContent, type Submission } from "./submission";

/** What happens to a new message while the chat is still generating. */
export type SubmitAction =
  { kind: "enqueue"; dispatchNow: boolean } | { kind: "sendNow" } | { kind: "nothing" };

export function decideWhileGenerating({ chatId, input }: Submission): SubmitAction {
  if (hasContent(input))
    return { kind: "enqueue", dispatchNow: !useGlobalStore.getState().sendCuedMessagesAfterTurn };
  return { kind: getQueuedMessages(chatId).length > 0 ? "sendNow" : "nothing" };
}
