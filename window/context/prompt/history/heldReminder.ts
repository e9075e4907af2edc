import type { ChatMessage } from "../../../../contract";
import { isUserMessage } from "../../../chat";
import { getChatTextContent } from "../text/messageText";
import type { BranchSelections } from "../types";
import { readBranch } from "./readBranch";

/** Up to its second line, all reminders of one kind are the same. */
const kindOf = (reminder: string): string => reminder.split("\n", 2).join("\n");

/** Whether the next prompt still holds this reminder, and no newer one of its kind. */
export function isReminderHeld(
  messages: readonly ChatMessage[],
  selected: BranchSelections | undefined,
  reminder: string,
): boolean {
  const selections = selected ?? {};
  const { root, kept } = readBranch(messages, selections);
  const sent = [...(root && !kept.includes(root) ? [root] : []), ...kept.filter(isUserMessage)];
  return (
    sent
      .map((message) => getChatTextContent(message, selections))
      .findLast((text) => text.startsWith(kindOf(reminder)))
      ?.startsWith(reminder) ?? false
  );
}
