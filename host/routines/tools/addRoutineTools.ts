import { onFirstUse, type ToolTable } from "../../agent/tools/toolTable";
import type { Routines } from "../openRoutines";

/**
 * Tools that a run doesn't get: nobody is there to answer it or to look, and what runs unwatched mustn't set up or
 * start more routines.
 */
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
