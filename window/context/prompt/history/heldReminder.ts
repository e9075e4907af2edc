import type { ChatMessage } from "../../../../contract";
import { isUserMessage } from "../../../chat";
import { getChatTextContent } from "../text/messageText";
import type { BranchSelections } from "../types";
import { readBranch } from "./readBranch";

const LEADING_REMINDERS = /^(?:<system-reminder>\n[\s\S]*?\n<\/system-reminder>\n\n)+/;
const leadingIn = (text: string): string => LEADING_REMINDERS.exec(text)?.[0] ?? "";

/** The program's reminders before the user's `words`, without those that belong to the user's own text. */
export function remindersBefore(words: string, modelText = ""): string {
  const all = leadingIn(modelText);
  const own = leadingIn(words);
  return all.endsWith(own) ? all.slice(0, all.length - own.length) : all;
}

/** The first two lines identify the kind of a reminder. */
const kindOf = (reminder: string): string => reminder.split("\n", 2).join("\n");

/** Whether the next prompt still contains this reminder, and no newer one of the same kind. */
export function isReminderHeld(
  messages: readonly ChatMessage[],
  selected: BranchSelections | undefined,
  reminder: string,
): boolean {
  return lastOfKind(messages, selected, reminder)?.startsWith(reminder) ?? false;
}

/** Whether the next prompt contains any reminder of the same kind. */
export const isKindHeld = (...held: Parameters<typeof isReminderHeld>): boolean =>
  lastOfKind(...held) !== undefined;

function lastOfKind(
  messages: readonly ChatMessage[],
  selected: BranchSelections | undefined,
  reminder: string,
): string | undefined {
  const selections = selected ?? {};
  const { earlier, kept } = readBranch(messages, selections);
  const sent = [...earlier, ...kept].filter(isUserMessage);
  const kind = kindOf(reminder);
  for (const message of sent.reverse()) {
    const text = getChatTextContent(message, selections);
    const at = text.startsWith(kind) ? 0 : leadingIn(text).indexOf(kind);
    if (at >= 0) return text.slice(at);
  }
  return undefined;
}
