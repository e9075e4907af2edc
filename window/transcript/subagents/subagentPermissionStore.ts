/*
 * Collects permission requests that agents send through the host, keeps them until they are
 * settled, and sends the user's answers back. Requests enter through hold and leave through drop,
 * whether they were answered, resolved by the host or cleared. The two maps are changed together
 * in a single set call, so an id listed under a chat has its request in the other map. Nothing
 * arrives until ensureListener has run.
 */
import { create } from "zustand";
import type { PermissionRequest, PermissionResponse } from "../../../contract";

interface SubagentPermissionStore {
  byRequestId: ReadonlyMap<string, PermissionRequest>;
  /** the ids of each agent's requests by the agent's chat, oldest first */
  byAgentSession: ReadonlyMap<string, ReadonlySet<string>>;
  /**
   * Goes up by one with each change to the requests, so a component can subscribe to this number
   * alone.
   */
  _revision: number;
  /**
   * Goes from 0 to 1 once the host's events are followed, which keeps a second call from
   * registering the handlers twice.
   */
  _listenerCount: number;
  getForAgent(subagentChatId: string | null | undefined): PermissionRequest[];
  /** Starts collecting the agents' requests, until the window closes. */
  ensureListener(): void;
  /** Removes an agent's requests without answering them. */
  clearForAgent(subagentChatId: string): void;
  respond(requestId: string, answer: Omit<PermissionResponse, "requestId">): void;
}

/** The permission requests of running agents, which are shown in the chat that started the agent. */
export const useSubagentPermissionStore = create<SubagentPermissionStore>()((set, get) => {
  // Ids that aren't held are ignored, and if none is left the state stays untouched and nobody is
  // notified. A chat whose last request goes loses its entry too.
  const drop = (ids: Iterable<string>) => {
    const { byRequestId, byAgentSession, _revision } = get();
    const gone = new Set([...ids].filter((id) => byRequestId.has(id)));
    if (gone.size === 0) return;
    const left = [...byAgentSession].map(
      ([chatId, requests]) => [chatId, new Set([...requests].filter((id) => !gone.has(id)))] as const,
    );
    set({
      byRequestId: new Map([...byRequestId].filter(([id]) => !gone.has(id))),
      byAgentSession: new Map(left.filter(([, requests]) => requests.size > 0)),
      _revision: _revision + 1,
    });
  };

  // Requests that lack the agent's chat or the parent session are passed over.
  const hold = (request: PermissionRequest) => {
    const { requestId, subagentChatId, parentSessionId } = request;
    // An agent repeats its request until it's answered.
    if (!subagentChatId || !parentSessionId || get().byRequestId.has(requestId)) return;
    // New maps and a new set are built instead of changing the old ones, so subscribers can
    // compare by reference. Adding the id at the end keeps the oldest first.
    set(({ byRequestId, byAgentSession, _revision }) => ({
      byRequestId: new Map(byRequestId).set(requestId, request),
      byAgentSession: new Map(byAgentSession).set(
        subagentChatId,
        new Set([...(byAgentSession.get(subagentChatId) ?? []), requestId]),
      ),
      _revision: _revision + 1,
    }));
  };

  return {
    byRequestId: new Map(),
    byAgentSession: new Map(),
    _revision: 0,
    _listenerCount: 0,

    // Builds a new array on each call, so it suits reading through getState rather than use as a
    // selector.
    getForAgent: (chatId) =>
      [...(get().byAgentSession.get(chatId ?? "") ?? [])].flatMap((id) => get().byRequestId.get(id) ?? []),
    ensureListener: () => {
      const host = window.hostAPI;
      // Without a host the count stays 0, so a later call can still register.
      if (get()._listenerCount > 0 || !host?.onPermissionRequest) return;
      host.onPermissionRequest((_event, request) => hold(request));
      host.ipc?.on("llm:permission-auto-resolved", (_event, { requestId }) => drop([requestId]));
      set({ _listenerCount: 1 });
    },
    clearForAgent: (chatId) => drop(get().byAgentSession.get(chatId) ?? []),
    respond: (requestId, answer) => {
      // The first answer removes the request, so a second click sends nothing.
      if (!get().byRequestId.has(requestId)) return;
      // The order of the spread counts: an answer may override saveToChat, but not the request id.
      window.hostAPI?.sendPermissionResponse?.({ saveToChat: false, ...answer, requestId });
      drop([requestId]);
    },
  };
});
