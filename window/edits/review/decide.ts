import type { AcceptedMap, RevertResult, ReviewSnapshotEntry } from "../../../contract";
import { decideAll } from "../../../contract/diffParts";
import { getProjectStoreState } from "../../core";
import { pathBaseName, toShownPath } from "../../files";
import { i18n } from "../../i18n";
import { ALL_FILES, showSaveFailedToast, useNotificationQueueStore } from "../../notices";
import { isRevert, lastAction } from "./lastAction";
import { changeEntries, changeReview, fold, loadReview, reload, reviewOf } from "./reviewChangesStore";
import { countUndecidedLines, diffOf, undecidedChanges } from "./reviewDecisions";
import { snapshotHost } from "./snapshotHost";

interface Decision extends Pick<ReviewSnapshotEntry, "decisions" | "completed"> {
  entry: ReviewSnapshotEntry;
}

type Failure = Pick<RevertResult, "filePath" | "reason" | "isMixed" | "formerPath">;

const tell = (text: string) => void useNotificationQueueStore.getState().showTransientError(text);

/** Tells the user which files failed. If `total` is given and all of them failed, there is only one message. */
function tellFailures(failures: readonly Failure[], total?: number): void {
  tellLeft(failures.filter(({ isMixed }) => isMixed));
  const failed = failures.filter(({ isMixed }) => !isMixed);
  if (failed.length && failed.length === total) showSaveFailedToast(ALL_FILES);
  else for (const { filePath = "", reason } of failed) showSaveFailedToast(filePath, reason);
}

/**
 * Tells the user which files weren't reverted because that would remove what somebody else has written. If the chat has
 * renamed such a file, the reverted files may need its former name, so both names are told.
 */
function tellLeft(files: readonly Failure[]): void {
  if (!files.length) return;
  const names = files.map(({ filePath = "" }) => pathBaseName(filePath)).join(", ");
  const shown = (path?: string) => toShownPath(getProjectStoreState()?.currentProjectPath, path);
  const renamed = files
    .filter(({ formerPath }) => formerPath)
    .map(({ filePath, formerPath }) =>
      i18n.t("chat:review.stillRenamed", { before: shown(formerPath), now: shown(filePath) }),
    );
  tell([i18n.t("chat:review.leftMixed", { names }), ...renamed].join(" "));
}

/** Makes the host write the files with these decisions applied. Returns the decisions that were written. */
async function write(chatId: string, wanted: readonly Decision[], isOfAll = false): Promise<Decision[]> {
  const files = wanted.map(({ entry: { filePath, decisions, version }, ...next }) => ({
    ...next,
    filePath,
    knownDecisions: decisions,
    version,
  }));
  const answers = await snapshotHost()
    .writeReviewMergedBatch({ chatId, files })
    .catch((error) => files.map(({ filePath }) => ({ filePath, written: false, reason: String(error) })));
  const failed = answers.filter(({ written }) => !written);
  tellFailures(failed, isOfAll ? wanted.length : undefined);
  const written = wanted.filter((_, place) => answers[place].written);
  const changes = written.map(({ entry, decisions, completed }) => {
    const change = { decisions, completed, ...countUndecidedLines(entry, decisions) };
    return [entry.filePath, change] as const;
  });
  changeEntries(chatId, new Map(changes));
  return written;
}

/** Carries out decisions that the user can undo together. Returns the paths of the files that were written. */
async function decide(chatId: string, wanted: readonly Decision[], isOfAll?: boolean): Promise<string[]> {
  const written = await write(chatId, wanted, isOfAll);
  const at = Date.now();
  const decided = written.map(({ entry, decisions, completed }) => ({
    snapshotId: entry.snapshotId,
    at,
    before: entry.decisions,
    decisions,
    completed,
  }));
  changeReview(chatId, { decided: [...reviewOf(chatId).decided, ...decided] });
  return written.map(({ entry }) => entry.filePath);
}

const entriesOf = (chatId: string, path: string) =>
  reviewOf(chatId).entries.filter(({ filePath }) => filePath === path);

/** Finishes a file: accepts or rejects all changes that aren't decided yet. */
const decideRest =
  (isAccepted: boolean) =>
  (entry: ReviewSnapshotEntry): Decision => ({
    entry,
    decisions: { ...decideAll(diffOf(entry).parts, isAccepted), ...entry.decisions },
    completed: true,
  });

const isAnyAccepted = (decisions: AcceptedMap) => Object.values(decisions).includes(true);

/**
 * Decides on changes of a file as the user saw it in `seen`. Earlier decisions stay. The last decision finishes the
 * file.
 */
export async function decideChange(
  chatId: string,
  seen: ReviewSnapshotEntry,
  wanted: AcceptedMap,
): Promise<void> {
  const entry = entriesOf(chatId, seen.filePath).find(({ version }) => version === seen.version);
  if (!entry) return;
  const decisions = { ...entry.decisions, ...wanted };
  const completed = !undecidedChanges(diffOf(entry), decisions).length;
  if (completed && !isAnyAccepted(decisions)) return revertWhole(chatId, entry.filePath);
  await decide(chatId, [{ entry, decisions, completed }]);
}

export async function acceptFile(chatId: string, path: string): Promise<void> {
  fold(chatId, await decide(chatId, entriesOf(chatId, path).map(decideRest(true))), true);
}

export async function acceptAll(chatId: string): Promise<void> {
  const { entries } = reviewOf(chatId);
  const open = entries.filter(({ completed }) => !completed);
  const written = await decide(chatId, open.map(decideRest(true)), true);
  if (!written.length) return;
  fold(
    chatId,
    entries.map(({ filePath }) => filePath),
    true,
  );
  changeReview(chatId, { selectedPath: null });
}

/** Reverts the changes that the user hasn't accepted, or the whole file if none is accepted. */
export async function revertFile(chatId: string, filePath: string): Promise<void> {
  const accepted = entriesOf(chatId, filePath).filter(({ decisions }) => isAnyAccepted(decisions));
  if (accepted.length) return fold(chatId, await decide(chatId, accepted.map(decideRest(false))), true);
  await revertWhole(chatId, filePath);
}

async function revertWhole(chatId: string, filePath: string): Promise<void> {
  const answer = await snapshotHost()
    .revertFile({ chatId, filePath })
    .catch((error) => ({ reverted: false, filePath, reason: String(error) }));
  if (!answer.reverted) tellFailures([answer]);
  await reload(chatId);
}

interface RevertOptions {
  /** the user doesn't see the changes */
  isUnseen?: boolean;
  /** the replies that made the changes are being replaced */
  isReplaced?: boolean;
  /** leaves out files that the chat had changed before */
  since?: number;
}

export async function revertAll(chatId: string, options: RevertOptions = {}): Promise<RevertResult[]> {
  const answers = await snapshotHost()
    .revertAll({ chatId, ...options })
    .catch((): RevertResult[] => [{ reverted: false, previousOnDiskContent: null }]);
  tellFailures(
    answers.filter(({ reverted }) => !reverted),
    answers.length,
  );
  await reload(chatId);
  return answers;
}

/** Undoes all decisions on a file. */
export async function undoFile(chatId: string, path: string): Promise<void> {
  await reopen(
    chatId,
    entriesOf(chatId, path).map((entry) => ({ entry, decisions: {} })),
  );
}

async function reopen(chatId: string, wanted: readonly Omit<Decision, "completed">[]): Promise<void> {
  const written = await write(
    chatId,
    wanted.map((decision) => ({ ...decision, completed: false })),
  );
  fold(
    chatId,
    written.map(({ entry }) => entry.filePath),
    false,
  );
}

export async function undoLastAction(chatId: string): Promise<void> {
  if (!reviewOf(chatId).isLoaded) await loadReview(chatId);
  const files = lastAction(reviewOf(chatId));
  const reverts = files.filter(isRevert);
  if (reverts.length) {
    const snapshotIds = reverts.map(({ snapshotId }) => snapshotId);
    const answers = await snapshotHost()
      .undoReverts({ chatId, snapshotIds })
      .catch(() => reverts.map(({ filePath }) => ({ filePath, restored: false })));
    const names = answers.flatMap(({ filePath, restored }) => (restored ? [] : pathBaseName(filePath)));
    if (names.length) tell(i18n.t("chat:review.notPutBack", { names: names.join(", ") }));
    return reload(chatId);
  }
  const before = new Map(files.map((file) => [file.snapshotId, isRevert(file) ? {} : file.before]));
  await reopen(
    chatId,
    reviewOf(chatId).entries.flatMap((entry) => {
      const decisions = before.get(entry.snapshotId);
      return decisions ? { entry, decisions } : [];
    }),
  );
}
