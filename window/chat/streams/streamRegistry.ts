/*
 * Keeps one entry for each request id and tells listeners of every change to it. A request comes
 * in through `register`, changes through `update`, and leaves through either an ended status or
 * `cancel`; both ways announce "updated" with the final status and then "removed". Cancelling in
 * bulk works on a list of copies, so entries can disappear from the map meanwhile.
 */
import type { ModelPreset } from "../../../contract";

/** All model requests that are running in this window. A request is removed as soon as it ends. */

export type StreamStatus = "starting" | "streaming" | "tool_pending" | "completed" | "cancelled" | "failed";

export const LIVE_STREAM_STATUSES: readonly StreamStatus[] = ["starting", "streaming", "tool_pending"];

/**
 * A status counts as ended unless it is listed as live, so a new live status must be added to
 * `LIVE_STREAM_STATUSES`, or `update` would remove its request.
 */
const hasEnded = (status: StreamStatus): boolean => !LIVE_STREAM_STATUSES.includes(status);

interface StreamMeta {
  lastToolEvent?: unknown;
  /** whether the user can send messages into the running request */
  acceptsUserInjections?: boolean;
  cost?: number;
  [field: string]: unknown;
}

export interface StreamRegistryEntry {
  requestId: string;
  sessionId: string;
  /** the id of the reply that the request writes */
  messageId: string;
  cancel?: () => void;
  /** settles with the request's last event */
  responsePromise?: Promise<unknown>;
  status: StreamStatus;
  startedAt: number;
  preset?: ModelPreset;
  meta?: StreamMeta;
  endedAt?: number;
}

export type NewStream = Omit<StreamRegistryEntry, "status" | "startedAt" | "endedAt"> &
  Partial<Pick<StreamRegistryEntry, "status" | "startedAt">>;

/**
 * The chat and the reply are left out, so an update can't move a request to another one.
 */
export type StreamPatch = Partial<
  Pick<StreamRegistryEntry, "cancel" | "responsePromise" | "preset" | "meta" | "status" | "endedAt">
>;

export interface StreamRegistryEvent {
  type: "added" | "updated" | "removed";
  entry: StreamRegistryEntry;
}

interface SessionFilter {
  sessionId?: string;
}

const CANCEL_LIMIT_MS = 8000;

export function createStreamRegistry() {
  const entries = new Map<string, StreamRegistryEntry>();
  const listeners = new Set<(event: StreamRegistryEvent) => void>();

  function emit(event: StreamRegistryEvent): void {
    // Loops over a copy, so listeners that are added or removed during the round don't affect it.
    for (const listener of [...listeners]) {
      try {
        listener(event);
      } catch {
        // an error in one listener must not prevent the others from being called
      }
    }
  }
  // Listeners get a shallow copy, so an event they keep still shows the status of its time. Nested
  // values such as `meta` are shared.
  const announce = (type: StreamRegistryEvent["type"], entry: StreamRegistryEntry) =>
    emit({ type, entry: { ...entry } });

  function remove(entry: StreamRegistryEntry): void {
    // A listener may have registered the same id again during the "updated" event. That newer
    // entry must stay in the map, although the old one is still announced as removed.
    if (entries.get(entry.requestId) === entry) entries.delete(entry.requestId);
    announce("removed", entry);
  }

  function onEvent(listener: (event: StreamRegistryEvent) => void): () => void {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  }

  function register(stream: NewStream): string {
    const known = entries.get(stream.requestId);
    // A known id gets a new entry object. Fields that fall back to `known` survive if the caller
    // omits them, while `cancel`, the chat and the reply come from this call.
    const entry: StreamRegistryEntry = {
      requestId: stream.requestId,
      sessionId: stream.sessionId,
      messageId: stream.messageId,
      cancel: stream.cancel,
      responsePromise: stream.responsePromise ?? known?.responsePromise,
      preset: stream.preset ?? known?.preset,
      meta: stream.meta ?? known?.meta,
      status: stream.status ?? known?.status ?? "starting",
      startedAt: stream.startedAt ?? known?.startedAt ?? Date.now(),
      endedAt: known?.endedAt,
    };
    entries.set(entry.requestId, entry);
    announce(known ? "updated" : "added", entry);
    return entry.requestId;
  }

  function update(requestId: string, patch: StreamPatch): StreamRegistryEntry | undefined {
    const entry = entries.get(requestId);
    if (!entry) return undefined;
    // Missing or empty fields are skipped, so a patch can set these values but not clear them.
    if (patch.cancel) entry.cancel = patch.cancel;
    if (patch.responsePromise) entry.responsePromise = patch.responsePromise;
    if (patch.preset) entry.preset = patch.preset;
    if (patch.meta) entry.meta = patch.meta;
    if (patch.status) entry.status = patch.status;
    // An ended status always sets an end time, by default the current one. An end time without a
    // status is taken as given, and one beside a live status is ignored.
    if (patch.status && hasEnded(patch.status)) entry.endedAt = patch.endedAt ?? Date.now();
    else if (!patch.status && patch.endedAt !== undefined) entry.endedAt = patch.endedAt;
    announce("updated", entry);
    if (hasEnded(entry.status)) remove(entry);
    // This is the entry itself, whereas `get` and `list` return copies.
    return entry;
  }

  function get(requestId: string): StreamRegistryEntry | undefined {
    const entry = entries.get(requestId);
    return entry && { ...entry };
  }

  function list(
    filter: SessionFilter & { status?: StreamStatus | readonly StreamStatus[] } = {},
  ): StreamRegistryEntry[] {
    // Accepts one status or several. An empty array matches no entry, unlike undefined, which
    // matches all.
    const statuses = filter.status === undefined ? undefined : [filter.status].flat();
    return [...entries.values()]
      .filter((entry) => filter.sessionId === undefined || entry.sessionId === filter.sessionId)
      .filter((entry) => !statuses || statuses.includes(entry.status))
      .map((entry) => ({ ...entry }));
  }

  function cancel(requestId: string): boolean {
    const entry = entries.get(requestId);
    if (!entry) return false;
    const end = (status: StreamStatus) => {
      entry.status = status;
      entry.endedAt = Date.now();
      announce("updated", entry);
    };
    // The status is set before the callback runs. If the callback throws, listeners see "updated"
    // with cancelled, "updated" with failed and "removed" with failed, and the result is still
    // true.
    end("cancelled");
    try {
      entry.cancel?.();
    } catch {
      end("failed");
    }
    remove(entry);
    return true;
  }

  function cancelAll(filter: SessionFilter = {}): number {
    // A request that has already gone by its turn makes `cancel` return false and isn't counted.
    return list(filter).filter(({ requestId }) => cancel(requestId)).length;
  }

  /** Rejects if a cancelled request doesn't end in time. The request is removed from the registry anyway. */
  async function cancelAllAndWait(filter: SessionFilter = {}): Promise<void> {
    // The promises must be collected before `cancelAll`, which takes the entries out of the
    // registry. Requests without a promise aren't waited for.
    const responses = list(filter).flatMap(({ responsePromise }) => responsePromise ?? []);
    cancelAll(filter);
    if (responses.length === 0) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const limit = new Promise<never>((_, reject) => {
      timer = setTimeout(() => reject(new Error("cancelAllAndWait timeout")), CANCEL_LIMIT_MS);
    });
    // `allSettled` treats an aborted request's rejection as its end, so only the limit can make
    // this reject.
    await Promise.race([Promise.allSettled(responses), limit]).finally(() => clearTimeout(timer));
  }

  return { onEvent, register, update, get, list, cancel, cancelAll, cancelAllAndWait, emit };
}

export const streamRegistry = createStreamRegistry();
