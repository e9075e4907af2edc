/*
 * Tracks which background tasks are being stopped, from the kill request until the task registry
 * has been reconciled. An id is dropped when its request ends or its task leaves the list.
 */
import { useEffect, useState } from "react";
import type { BackgroundTask } from "../../../contract";
import { useTaskRegistryStore } from "../../notices";

export function useTaskStops(tasks: readonly BackgroundTask[]) {
  const [stoppingIds, setStoppingIds] = useState<ReadonlySet<string>>(new Set());
  const forget = (taskId: string) => setStoppingIds((ids) => new Set([...ids].filter((id) => id !== taskId)));

  useEffect(() => {
    const isListed = (id: string) => tasks.some((task) => task.id === id);
    // Returns the same set if nothing was dropped, so React sees no change in state.
    setStoppingIds((ids) => ([...ids].every(isListed) ? ids : new Set([...ids].filter(isListed))));
  }, [tasks]);

  const stop = async (taskId: string) => {
    setStoppingIds((ids) => new Set(ids).add(taskId));
    try {
      await window.hostAPI.ipc.invoke("task:kill", taskId);
      await useTaskRegistryStore.getState().reconcileTaskFromMain(taskId);
    } catch {
      // the task stays in the list and can be stopped again
    } finally {
      // Runs after a failure too, otherwise the task would be marked as stopping for good.
      forget(taskId);
    }
  };
  return { stoppingIds, stop: (taskId: string) => void stop(taskId) };
}
