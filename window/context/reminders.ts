import { type ChatMessage, describeMode, describeReview, PermissionMode } from "../../contract";
import { chatStore, isAssistantMessage, isSameProjectPath } from "../chat";
import { getProjectStoreState, LogCategory, logger } from "../core";
import { isPathInside, pathSep } from "../files";
import { i18n } from "../i18n";
import { describeChangedDocuments } from "./changedDocuments";
import { toRegistryPath } from "./compaction/registry/registryEntries";
import { isKindHeld, isReminderHeld, remindersBefore } from "./prompt/history/heldReminder";
import { callsOfReply } from "./prompt/history/toolEvents";
import { describeSwitchedReplies } from "./replacedReplies";

/**
 * Adds reminders before a message's text. They say what the model can't see, such as changes that the user
 * reverted. The project's memory and the permission mode's rules are only added if `earlier` messages don't
 * contain them.
 */
export async function withReminders(
  { chatId, turnToken }: { chatId: string; turnToken: string },
  projectPath: string,
  text: string,
  earlier: readonly ChatMessage[],
  /** undefined if the turn has no tools */
  mode?: PermissionMode,
  /** reminders from an earlier answer to the same message that the model still needs */
  kept: readonly string[] = [],
): Promise<string> {
  const selections = chatStore.getState().getBranchSelections(chatId);
  const [memory, documents, news, beginning] = await Promise.all([
    lookUp(() => window.memoryAPI?.getReminderState(projectPath)),
    lookUp(() => describeChangedDocuments(chatId, projectPath, earlier)),
    lookUp(() => window.hostAPI.fileChangeSnapshots.takeNews({ chatId, turnToken })),
    earlier.some(({ isUser }) => isUser) ? "" : describeBeginning(projectPath),
  ]);
  if (news?.length) tellingTurns.add(turnToken);
  const modeRules = mode === undefined ? "" : rulesOf(mode);
  const isModeNews = mode === PermissionMode.ReadOnly || isKindHeld(earlier, selections, modeRules);
  const reminders = [
    beginning,
    memory && !isReminderHeld(earlier, selections, memory) ? memory : "",
    modeRules && isModeNews && !isReminderHeld(earlier, selections, modeRules) ? modeRules : "",
    documents ?? "",
    describeUnsavedFiles(projectPath),
    describeUnfinishedTurn(earlier),
    describeSwitchedReplies(chatId, earlier, projectPath),
    ...kept,
    describeReview(news ?? [], (path) => toRegistryPath(path, projectPath)),
  ];
  return [...reminders.filter(Boolean), text].join("\n\n");
}

/** Joins several messages into one, with all reminders at the beginning. */
export function joinWithReminders(messages: readonly { words: string; modelText: string }[]): string {
  const reminders = messages.map(({ words, modelText }) => remindersBefore(words, modelText));
  const texts = messages.map(({ modelText }, index) => modelText.slice(reminders[index].length));
  return [...new Set(reminders), texts.filter(Boolean).join("\n---\n")].join("");
}

/** Names the files whose unsaved changes the model can't see, since it reads files from the disk. */
function describeUnsavedFiles(projectPath: string): string {
  const unsaved = window.hostAPI.getUnsavedFiles().filter((path) => isPathInside(path, projectPath, pathSep));
  if (unsaved.length === 0) return "";
  const names = unsaved.map((path) => JSON.stringify(toRegistryPath(path, projectPath))).join(", ");
  return `<system-reminder>\nThe user has changes in the editor that aren't saved to disk yet: ${names}.\n</system-reminder>`;
}

/** Tells the model that its last turn ended early, since an incomplete answer can look complete. */
function describeUnfinishedTurn(earlier: readonly ChatMessage[]): string {
  const data = earlier.findLast(isAssistantMessage)?.messageData;
  const { stopReason = "response_finish" } = data ?? {};
  // If a call was stopped, its result already says so.
  if (!data || stopReason === "response_finish" || callsOfReply(data).at(-1)?.payload?.ending === "stopped")
    return "";
  const ending = stopReason === "user_stop" ? "was stopped by the user" : "broke off";
  return `<system-reminder>\nYour last turn ${ending} before you had finished it.\n</system-reminder>`;
}

/** Tells the model what the chat's permission mode forbids, so that it can explain to the user how to change that. */
const rulesOf = (mode: PermissionMode): string =>
  describeMode(mode === PermissionMode.ReadOnly, i18n.t("common:permissionMode.labels.0"));

/**
 * Tells the model the date, the time zone and the git status when the chat began. It needs the date for requests such
 * as "tomorrow at nine", and the git status to tell the user's changes from its own. This isn't in the system prompt,
 * since a changed prompt would invalidate the provider's cache for every chat.
 */
async function describeBeginning(projectPath: string): Promise<string> {
  const project = getProjectStoreState();
  if (!project) return "";
  const now = new Date();
  const zone = now.toString().replace(/.* (?=GMT)/, "");
  const isShown = isSameProjectPath(project.currentProjectPath, projectPath);
  // There may have been commits since the window last read the status.
  if (isShown) await lookUp(project.fetchGitStatus);
  const { dirtyFileCount = 0, untrackedFileCount = 0 } = (isShown && getProjectStoreState()?.gitStatus) || {};
  return [
    "<system-reminder>",
    `This chat begins on ${now.toDateString()}, in the time zone ${zone}.`,
    ...(dirtyFileCount + untrackedFileCount > 0
      ? [`Not committed by then: ${dirtyFileCount} changed and ${untrackedFileCount} untracked files.`]
      : []),
    "</system-reminder>",
  ].join("\n");
}

/** the `turnToken` of each turn whose message tells the model about reverted changes */
const tellingTurns = new Set<string>();

/** Call this once the message with the reminders is in the chat. The host then knows that the model has been told. */
export function noteRemindersTold(chatId: string, turnToken: string | undefined): void {
  if (turnToken && tellingTurns.delete(turnToken))
    void lookUp(() => window.hostAPI.fileChangeSnapshots.noteTold({ chatId, turnToken }));
}

/** Reads something for a reminder. If that fails, the turn continues without it. */
async function lookUp<Found>(look: () => Promise<Found> | undefined): Promise<Found | undefined> {
  try {
    return await look();
  } catch (error) {
    logger.warn(LogCategory.CHAT, "Reminder lookup skipped: {}", String(error));
    return undefined;
  }
}
