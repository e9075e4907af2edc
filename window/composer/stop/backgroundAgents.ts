/*
 * Counts the agents that run in the background for one chat; finished tasks, foreground agents and
 * other chats' tasks are left out.
 */
import { useTaskRegistryStore } from "../../notices";

export const useBackgroundAgentCount = (chatId: string): number =>
  useTaskRegistryStore(
    ({ _tasksById }) =>
      [..._tasksById.values()].filter(
        ({ sessionId, type, background, status }) =>
          sessionId === chatId && type === "agent" && background && status === "running",
      ).length,
  );
