import { onFirstUse, type ToolTable } from "../../agent/tools/toolTable";
import type { Routines } from "../openRoutines";

/** In a run nobody answers or looks, and what runs unwatched sets up no more of its kind. */
const NOT_IN_RUNS = new Set([
  "AskUserQuestion",
  "StartNewChat",
  "OpenBrowserTab",
  "CreateRoutine",
  "UpdateRoutine",
  "DeleteRoutine",
  "RunRoutine",
]);

export function addRoutineTools(table: ToolTable, routines: Routines): void {
  table.addSource(onFirstUse(async () => (await import("./routineTools")).routineToolSource(routines)));
  table.addRule((tools, { chatId, agent }) => {
    const owner = agent?.parentChatId ?? chatId;
    const isRun = routines.findActiveRun(({ chat_session_id }) => chat_session_id === owner);
    return isRun ? tools.filter(({ name }) => !NOT_IN_RUNS.has(name)) : tools;
  });
}
