/*
 * Merges streamed changes into one pending mutation for each history key and commits it when a
 * timer fires, a caller flushes or the window unloads. An entry gathers the merged change, the
 * callbacks and the commits that were in flight while it grew, and all of these go to
 * `commits.apply` together. Errors of these commits stay in a second map until someone takes them.
 */
import type { ConversationMutation, FieldChange } from "../history/mutation";
import { historyValuesEqual } from "../history/values";
import type { HistoryCommits, InFlightMutation } from "./historyCommits";
import { historyKey, isKeyOfChat } from "./historyKey";
import { createStreamTimers, type StreamTimers } from "./streamTimers";
import type { OnCommitted } from "./types";

interface PendingMutation {
  projectPath: string;
  chatId: string;
  mutation: ConversationMutation;
  /**
   * Commits that were in flight when an update was collected. A set, because the same commit can
   * be seen at several updates.
   */
  predecessors: Set<InFlightMutation>;
  callbacks: Set<OnCommitted>;
  timers: StreamTimers;
}

/** Collects the updates of a streamed reply, so that many of them need only one commit. */
export function createStreamedMutations(commits: HistoryCommits) {
  const pending = new Map<string, PendingMutation>();
  // Holds one error for each key, so a later failure replaces an earlier one that nobody has
  // taken.
  const errors = new Map<string, unknown>();

  function collect(
    projectPath: string,
    chatId: string,
    mutation: ConversationMutation,
    onCommitted?: OnCommitted,
  ): void {
    if (mutation.updates.length === 0) return;
    const key = historyKey(projectPath, chatId);
    let entry = pending.get(key);
    if (entry) {
      entry.mutation = mergeUpdates(entry.mutation, mutation);
      entry.timers.restartIdle();
    } else {
      entry = {
        projectPath,
        chatId,
        mutation,
        predecessors: new Set(),
        callbacks: new Set(),
        timers: createStreamTimers(() => flush(key)),
      };
      pending.set(key, entry);
    }
    // Done for each update and not just the first, since further commits may have started in the
    // meantime.
    for (const predecessor of commits.entriesOf(key)) entry.predecessors.add(predecessor);
    if (onCommitted) entry.callbacks.add(onCommitted);
  }

  /** Stores the collected updates. No caller waits for this, so an error is kept for `takeError`. */
  function flush(key: string): void {
    const entry = pending.get(key);
    if (!entry) return;
    entry.timers.clear();
    // Removed before the commit starts, so an update that arrives during it opens a new entry with
    // its own timers.
    pending.delete(key);
    commits
      .apply(
        entry.projectPath,
        entry.chatId,
        entry.mutation,
        [...entry.predecessors],
        (error) => errors.set(key, error),
        entry.callbacks,
      )
      .catch(() => {});
  }

  // At a reload there's usually time to store what the user has read.
  globalThis.window?.addEventListener("beforeunload", () => [...pending.keys()].forEach(flush));

  function flushChat(chatId: string): void {
    // Goes through a copy, because `flush` deletes from the map.
    for (const [key, entry] of [...pending]) if (entry.chatId === chatId) flush(key);
  }

  const hasPending = (chatId: string): boolean =>
    [...pending.values()].some((entry) => entry.chatId === chatId);

  function takeError(chatId: string): { error: unknown } | undefined {
    for (const [key, error] of errors)
      if (isKeyOfChat(key, chatId)) {
        errors.delete(key);
        return { error };
      }
    return undefined;
  }

  return { collect, flush, flushChat, hasPending, takeError };
}

/** Joins two changes. A field in both keeps the `before` of the first and the `after` of the second. */
function mergeUpdates(earlier: ConversationMutation, later: ConversationMutation): ConversationMutation {
  // Copies the list, so the caller's mutation stays unchanged. Messages that are new in the later
  // change go to the end.
  const updates = [...earlier.updates];
  for (const { messageId, fields } of later.updates) {
    const index = updates.findIndex((update) => update.messageId === messageId);
    if (index < 0) updates.push({ messageId, fields });
    else updates[index] = { messageId, fields: mergeFields(updates[index].fields, fields) };
  }
  return { ...earlier, updates };
}

function mergeFields(earlier: FieldChange[], later: FieldChange[]): FieldChange[] {
  const merged = [...earlier];
  for (const field of later) {
    const index = merged.findIndex(({ path }) => historyValuesEqual(path, field.path));
    // If the first change turns "a" into "ab" and the second "ab" into "abc", the result turns "a"
    // into "abc". Paths are compared by value, since equal ones can be different objects.
    if (index < 0) merged.push(field);
    else merged[index] = { ...merged[index], after: field.after };
  }
  return merged;
}
