import { useEffect } from "react";
import { useTabStore } from "../chat";
import { lazyView } from "../kit";
import { useDAGStore, useHasTaskGraph } from "./store/dagStore";
import { restoreTaskGraph } from "./store/savedState";

interface OfChat {
  sessionId: string;
}

const RunnerHost = lazyView(async () => (await import("./runner/RunnerHost")).RunnerHost);
const PlanCard = lazyView<OfChat>(async () => (await import("./views/DAGPlanCard")).DAGPlanCard);
const Dashboard = lazyView<OfChat>(async () => (await import("./views/MissionControl")).MissionControl);
const Pill = lazyView<OfChat>(async () => (await import("./views/ParentTaskPill")).ParentTaskPill);

/**
 * Loads the plans of chats that aren't open, so that the tab of an interrupted plan can be marked. Running a
 * plan puts its chat into a tab group, so only chats in groups are looked at.
 */
function useUnseenPlans(): void {
  const ids = useTabStore(({ tabs }) =>
    tabs
      .flatMap(({ id, type, groupId, parentSessionId }) =>
        type === "chat" && groupId && !parentSessionId ? id : [],
      )
      .join(" "),
  );
  useEffect(() => {
    for (const id of ids.split(" ")) if (id) void restoreTaskGraph(id);
  }, [ids]);
}

export function PlanRunners() {
  useUnseenPlans();
  return useDAGStore(({ sessions }) => sessions.size > 0) ? <RunnerHost /> : null;
}

/** Loads the saved plan when its chat or one of its child chats is shown. */
function usePlanOf(sessionId: string | undefined): boolean {
  useEffect(() => {
    if (sessionId) void restoreTaskGraph(sessionId);
  }, [sessionId]);
  return useHasTaskGraph(sessionId ?? "");
}

function DAGPlanCard({ sessionId }: OfChat) {
  return usePlanOf(sessionId) ? <PlanCard key={sessionId} sessionId={sessionId} /> : null;
}

function MissionControl({ sessionId }: OfChat) {
  return useHasTaskGraph(sessionId) ? <Dashboard key={sessionId} sessionId={sessionId} /> : null;
}

function ParentTaskPill({ sessionId }: OfChat) {
  const parentId = useTabStore(({ tabs }) => {
    const parentId = tabs.find(({ id }) => id === sessionId)?.parentSessionId;
    return tabs.some(({ id }) => id === parentId) ? parentId : undefined;
  });
  return usePlanOf(parentId) && parentId ? <Pill sessionId={parentId} /> : null;
}

export const taskGraphForTranscript = { DAGPlanCard, MissionControl, ParentTaskPill };
