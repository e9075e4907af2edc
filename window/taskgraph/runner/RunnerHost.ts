import { useEffect } from "react";
import { chatStore, type TabStore, useTabStoreContext } from "../../chat";
import { dagActions, sessionOf, useDAGStore } from "../store/dagStore";
import { startsWorkUnasked } from "../store/followTaskGraphs";
import { readTaskGraphAgain } from "../store/savedState";
import { runPlan } from "./runPlan";

/**
 * Runs the plans of the shown project. A running plan keeps its project's tabs and continues when the window changes to
 * another project.
 */
export function RunnerHost(): null {
  const tabStore = useTabStoreContext();
  useEffect(() => {
    shownTabs = tabStore;
    const subscriptions = [
      useDAGStore.subscribe(sync),
      tabStore.subscribe(sync),
      chatStore.subscribe(approveUnasked),
    ];
    sync();
    return () => {
      shownTabs = undefined;
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }, [tabStore]);
  return null;
}

interface Runner {
  planNumber: number;
  tabStore: TabStore;
  subscriptions: (() => void)[];
  stop?: () => Promise<void>;
}

let shownTabs: TabStore | undefined;
const runners = new Map<string, Runner>();
/** Plans whose children are still stopping. A resume waits until they have stopped. */
const ending = new Map<string, Promise<void>>();

const hasTab = (tabStore: TabStore | undefined, chatId: string) =>
  tabStore?.getState().tabs.some(({ id }) => id === chatId);

async function start(sessionId: string, planNumber: number, tabStore: TabStore): Promise<void> {
  // Wrapped in new functions, because a store keeps the same listener only once.
  const subscriptions = [useDAGStore.subscribe(() => sync()), tabStore.subscribe(() => sync())];
  const runner: Runner = { planNumber, tabStore, subscriptions };
  runners.set(sessionId, runner);
  await ending.get(sessionId);
  if (runners.get(sessionId) !== runner) return;
  const { invoke } = window.hostAPI.ipc;
  const isOurs = await invoke("dag:claim-plan", { sessionId }).catch(() => false);
  const session = sessionOf(sessionId);
  if (!isOurs) void readTaskGraphAgain(sessionId);
  else if (session && runners.get(sessionId) === runner) runner.stop = runPlan(sessionId, session, tabStore);
  else if (!runners.has(sessionId)) release(sessionId);
}

const release = (sessionId: string) =>
  window.hostAPI.ipc
    .invoke("dag:release-plan", { sessionId, isCancelled: sessionOf(sessionId)?.isCancelled })
    .catch(() => {});

function end(sessionId: string, { subscriptions, stop }: Runner): void {
  runners.delete(sessionId);
  for (const unsubscribe of subscriptions) unsubscribe();
  if (stop)
    ending.set(
      sessionId,
      stop().then(() => release(sessionId)),
    );
}

/**
 * Starts and ends runners as the plans require. Its own changes call it again, so it reads each plan only when it gets
 * to it.
 */
function sync(): void {
  for (const id of useDAGStore.getState().sessions.keys()) {
    const session = sessionOf(id);
    const runner = runners.get(id);
    if (!session) continue;
    if (runner && (!session.isExecuting || runner.planNumber !== session.planNumber)) end(id, runner);
    else if (runner && !hasTab(runner.tabStore, id)) dagActions.cancelDAG(id);
    else if (session.isExecuting && !runner && shownTabs && hasTab(shownTabs, id))
      void start(id, session.planNumber, shownTabs);
  }
  approveUnasked();
}

function approveUnasked(): void {
  for (const [id, { isPlanPending, isRestored }] of useDAGStore.getState().sessions)
    if (isPlanPending && !isRestored && startsWorkUnasked(id) && hasTab(shownTabs, id))
      dagActions.approvePlan(id);
}
