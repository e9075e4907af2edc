import { useEffect } from "react";
import { chatStore, type TabStore, useTabStoreContext } from "../../chat";
import { dagActions, sessionOf, useDAGStore } from "../store/dagStore";
import { startsWorkUnasked } from "../store/followTaskGraphs";
import { runPlan } from "./runPlan";

/** Runs the plans of the shown project, whatever its panes show. */
export function RunnerHost(): null {
  const tabStore = useTabStoreContext();
  useEffect(() => hostRunners(tabStore), [tabStore]);
  return null;
}

/** Plans whose children are still stopping; a resume waits for that. */
const ending = new Map<string, Promise<void>>();

function hostRunners(tabStore: TabStore): () => void {
  const runners = new Map<string, { planNumber: number; stop?: () => Promise<void> }>();
  const hasTab = (chatId: string) => tabStore.getState().tabs.some(({ id }) => id === chatId);

  async function start(sessionId: string, planNumber: number): Promise<void> {
    const runner: { planNumber: number; stop?: () => Promise<void> } = { planNumber };
    runners.set(sessionId, runner);
    await ending.get(sessionId);
    const session = sessionOf(sessionId);
    if (session && runners.get(sessionId) === runner) runner.stop = runPlan(sessionId, session, tabStore);
  }

  /** Called again by the changes that it makes itself, so each plan is read when its turn comes. */
  function sync(): void {
    for (const id of useDAGStore.getState().sessions.keys()) {
      const session = sessionOf(id);
      const runner = runners.get(id);
      if (!session) continue;
      if (runner && (!session.isExecuting || runner.planNumber !== session.planNumber)) {
        runners.delete(id);
        if (runner.stop) ending.set(id, runner.stop());
      } else if (runner && !hasTab(id)) dagActions.cancelDAG(id);
      else if (session.isExecuting && !runner && hasTab(id)) void start(id, session.planNumber);
    }
    approveUnasked();
  }

  function approveUnasked(): void {
    for (const [id, { isPlanPending, isRestored }] of useDAGStore.getState().sessions)
      if (isPlanPending && !isRestored && startsWorkUnasked(id) && hasTab(id)) dagActions.approvePlan(id);
  }

  const subscriptions = [
    useDAGStore.subscribe(sync),
    tabStore.subscribe(sync),
    chatStore.subscribe(approveUnasked),
  ];
  sync();
  return () => {
    // Children and tests would go on in the wrong project.
    for (const id of [...runners.keys()]) dagActions.stopDAG(id);
    for (const unsubscribe of subscriptions) unsubscribe();
  };
}
