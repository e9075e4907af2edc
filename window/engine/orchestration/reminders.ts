import type { ChatMessage } from "../../../contract";
import { chatStore } from "../../chat";
import { describeReview, isReminderHeld } from "../../context";
import { LogCategory, logger } from "../../core";

/** Leading reminders that an earlier answer to the same message was given. */
const OLD_REMINDERS = /^(?:<system-reminder>\n[\s\S]*?\n<\/system-reminder>\n\n)+/;

/**
 * The message's text with what the model must know before it: what the project's memory holds, unless
 * `earlier` messages say so, and which of its changes the user took back.
 */
export async function withReminders(
  chatId: string,
  projectPath: string,
  text: string,
  earlier: readonly ChatMessage[],
): Promise<string> {
  const selections = chatStore.getState().getBranchSelections(chatId);
  const [memory, news] = await Promise.all([
    lookUp(() => window.memoryAPI?.getReminderState(projectPath)),
    lookUp(() => window.hostAPI.fileChangeSnapshots.takeNews({ chatId })),
  ]);
  const reminders = [
    memory && !isReminderHeld(earlier, selections, memory) ? memory : "",
    describeReview(news ?? [], projectPath),
  ];
  return [...reminders.filter(Boolean), text.replace(OLD_REMINDERS, "")].join("\n\n");
}

/** A turn doesn't fail for want of a reminder. */
async function lookUp<Found>(look: () => Promise<Found> | undefined): Promise<Found | undefined> {
  try {
    return await look();
  } catch (error) {
    logger.warn(LogCategory.CHAT, "Reminder lookup skipped: {}", String(error));
    return undefined;
  }
}
