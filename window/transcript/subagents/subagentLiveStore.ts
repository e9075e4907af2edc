import { create } from "zustand";
import type { SubagentLiveEvent } from "../../../contract";

interface SubagentLiveStore {
  /** what each running agent has done so far, by its chat */
  bySessionId: ReadonlyMap<string, SubagentLiveEvent>;
  _revision: number;
  _listenerCount: number;
  /** Follows the agents for as long as the window is open. */
  ensureListener(): void;
}

export const useSubagentLiveStore = create<SubagentLiveStore>()((set, get) => ({
  bySessionId: new Map(),
  _revision: 0,
  _listenerCount: 0,
  ensureListener: () => {
    const subscribe = window.hostAPI?.onSubagentLiveEvent;
    if (get()._listenerCount > 0 || !subscribe) return;
    subscribe((_event, snapshot) => {
      if (typeof snapshot?.sessionId !== "string") return;
      set(({ bySessionId, _revision }) => ({
        bySessionId: new Map(bySessionId).set(snapshot.sessionId, snapshot),
        _revision: _revision + 1,
      }));
    });
    set({ _listenerCount: 1 });
  },
}));
