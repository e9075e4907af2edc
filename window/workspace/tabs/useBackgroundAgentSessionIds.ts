import { useMemo } from "react";
import { useTaskRegistryStore } from "../../notices";

/** The chats with an agent that works in the background. */
export function useBackgroundAgentSessionIds(): ReadonlySet<string> {
  const tasks = useTaskRegistryStore(({ _tasksById }) => _tasksById);
  return useMemo(
    () =>
      new Set(
        [...tasks.values()].flatMap(({ type, background, status, sessionId }) =>
          type === "agent" && background && status === "running" && sessionId ? sessionId : [],
        ),
      ),
    [tasks],
  );
}
