/*
 * Keeps one runner for each executing plan and picks the one chat column that may host them.
 * Columns register in a list at module level, and the first one is the host. In the hook, one
 * effect listens for closed tabs and tears everything down, while the other compares the executing
 * ids with the held runners, ending some and starting others. Both share the map in the ref.
 */
import { useEffect, useRef, useState, useSyncExternalStore } from "react";
import { chatStore, useTabStoreContext } from "../../chat";
import { type DagRunner, type DagRunners, needs } from "../needs";

/** The chat columns of the window, oldest first; the first one hosts the plans' runners. */
let columns: readonly symbol[] = [];
const listeners = new Set<() => void>();

/**
 * The listeners are copied first, so that one which unsubscribes or subscribes during the loop
 * doesn't alter the round.
 */
function changeColumns(next: readonly symbol[]): void {
  columns = next;
  for (const listener of [...listeners]) listener();
}

const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => void listeners.delete(listener);
};

/** Yes in one chat column at a time. */
export function useHostsDagRunners(): boolean {
  const [column] = useState(() => Symbol("column"));
  useEffect(() => {
    // Until this effect has run, the column isn't listed and the hook returns false. With columns
    // [a, b], a is the host; once a unmounts, the list is [b] and b takes over.
    changeColumns([...columns, column]);
    return () => changeColumns(columns.filter((other) => other !== column));
  }, [column]);
  return useSyncExternalStore(subscribe, () => columns[0] === column);
}

/** Runs the window's plans for as long as it's mounted. */
export function useDagSessionRunners(plans: DagRunners): void {
  const tabStore = useTabStoreContext();
  const executing = plans.useExecutingSessionIds();
  const runners = useRef(new Map<string, DagRunner>());

  useEffect(() => {
    const held = runners.current;
    const stopListening = plans.installDagIpcListeners();
    const stopWatching = tabStore.subscribe(({ tabs }, before) => {
      // The subscription fires on other store changes too; an unchanged array means that no tab
      // was closed.
      if (tabs === before.tabs) return;
      const open = new Set(tabs.map(({ id }) => id));
      const closed = before.tabs.filter(({ id }) => !open.has(id)).map(({ id }) => id);
      for (const id of closed) if (plans.isExecuting(id)) plans.cancelDAG(id);
      // Every held runner hears of each closed tab, whichever plan the tab belonged to.
      for (const { orchestrator } of held.values())
        for (const id of closed) orchestrator.onChildTabClosed(id);
    });
    // Stops the runners without cancelling their plans. If plans or tabStore changes, the effect
    // below runs again as well and starts runners anew from the emptied map.
    return () => {
      stopListening();
      stopWatching();
      for (const runner of held.values()) plans.stopDagSessionRunner(runner);
      held.clear();
    };
  }, [plans, tabStore]);

  useEffect(() => {
    const held = runners.current;
    const openTabs = new Set(tabStore.getState().tabs.map(({ id }) => id));
    for (const [sessionId, runner] of held) {
      if (executing.includes(sessionId)) continue;
      endPlan(plans, sessionId, runner, openTabs);
      held.delete(sessionId);
    }
    for (const sessionId of executing) {
      // A runner that is already held is kept. If none is returned, nothing is stored, and the
      // next change of the executing ids tries again.
      const runner = held.has(sessionId) ? null : plans.startDagSessionRunner(sessionId);
      if (runner) held.set(sessionId, runner);
    }
  }, [plans, tabStore, executing]);
}

function endPlan(
  plans: DagRunners,
  sessionId: string,
  runner: DagRunner,
  openTabs: ReadonlySet<string>,
): void {
  // Read before the runner is stopped at the end, because the steps between work on this list.
  const children = runner.orchestrator.getAllTrackedTabs();
  const isStopped = plans.isCancelledOrInterrupted(sessionId);
  const stop = (chatId: string) => void needs.abortSessionWorkflow(chatId).catch(() => {});
  if (isStopped) for (const chatId of children) stop(chatId);
  // With children a and b and only a open in a tab, b is purged and a stays. This applies to
  // finished plans as well as stopped ones.
  for (const chatId of children) if (!openTabs.has(chatId)) chatStore.getState().purgeSession(chatId);
  if (isStopped) {
    stop(sessionId);
    plans.scheduleDagStateSave(sessionId, true);
  }
  plans.stopDagSessionRunner(runner);
}
