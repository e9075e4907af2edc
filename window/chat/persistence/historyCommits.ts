import { type ConversationSnapshot, STALE_REVISION } from "../../../contract";
import { CONNECTION_LOST } from "../../bridge";
import { applyMutationToSnapshot } from "../history/applyMutation";
import type { ConversationMutation } from "../history/mutation";
import { rebaseMutation } from "../history/rebaseMutation";
import { historyKey } from "./historyKey";
import type { OnCommitted } from "./types";
import type { WriteChains } from "./writeChains";

/** A change that is being sent to the host. Later changes of the chat are adjusted to it once it's committed. */
export interface InFlightMutation {
  mutation: ConversationMutation;
  committed: boolean;
}

const ATTEMPTS = 3;

export function createHistoryCommits(chains: WriteChains) {
  const inFlight = new Map<string, InFlightMutation[]>();

  /** Applies the change to the host's current history and stores the result. */
  function apply(
    projectPath: string,
    chatId: string,
    mutation: ConversationMutation,
    predecessors: readonly InFlightMutation[] = [],
    onError?: (error: unknown) => void,
    onCommitted?: OnCommitted | ReadonlySet<OnCommitted>,
  ): Promise<ConversationSnapshot> {
    const key = historyKey(projectPath, chatId);
    const earlier = new Set([...predecessors, ...entriesOf(key)]);
    const entry: InFlightMutation = { mutation, committed: false };
    inFlight.set(key, [...entriesOf(key), entry]);

    const callbacks = typeof onCommitted === "function" ? [onCommitted] : [...(onCommitted ?? [])];
    return chains.run(key, async () => {
      try {
        return await commit(projectPath, chatId, entry, [...earlier], callbacks);
      } catch (error) {
        onError?.(error);
        throw error;
      } finally {
        const left = entriesOf(key).filter((other) => other !== entry);
        if (left.length > 0) inFlight.set(key, left);
        else inFlight.delete(key);
      }
    });
  }

  /**
   * Stores a change, and retries after another window's change or a lost connection. If the host had received the
   * change before the connection was lost, it isn't applied twice.
   */
  async function commit(
    projectPath: string,
    chatId: string,
    entry: InFlightMutation,
    earlier: InFlightMutation[],
    callbacks: OnCommitted[],
  ): Promise<ConversationSnapshot> {
    const { getConversationHistory, commitConversationHistory } = window.hostAPI;
    const mutation = rebaseMutation(
      entry.mutation,
      earlier.filter(({ committed }) => committed).map((predecessor) => predecessor.mutation),
    );
    let isLost = false;
    for (let attempt = 1; ; attempt++)
      try {
        const held = await getConversationHistory(projectPath, chatId);
        const { changed, messages, activeBranchPath } = applyMutationToSnapshot(held, mutation);
        const stored = changed
          ? await commitConversationHistory(projectPath, chatId, messages, activeBranchPath, held.revision)
          : held;
        entry.committed = true;
        if (changed || isLost) for (const callback of callbacks) notify(callback, stored);
        return stored;
      } catch (error) {
        isLost = String(error).includes(CONNECTION_LOST);
        if (attempt === ATTEMPTS || !(isLost || String(error).includes(STALE_REVISION))) throw error;
      }
  }

  const entriesOf = (key: string): readonly InFlightMutation[] => inFlight.get(key) ?? [];

  return { apply, entriesOf };
}

function notify(callback: OnCommitted, snapshot: ConversationSnapshot): void {
  try {
    callback(snapshot);
  } catch {
    // an error in a callback doesn't affect the stored change
  }
}

export type HistoryCommits = ReturnType<typeof createHistoryCommits>;
