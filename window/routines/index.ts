/**
 * Routines: prompts that an agent runs unattended. The host keeps them and knows when one is due
 * (`host/routines/`); this room shows and edits them, and runs a due one in the page that the host chose.
 *
 * - `stores/`: the only way in which views read or change routines, and what the user hasn't looked at yet.
 * - `executor/`: makes a run's chat, watches its turn and reports the outcome.
 * - `page/`, `list/`, `detail/`, `editor/`: the routines tab. `draft/` makes a routine of one sentence.
 * - `texts/`, `parts/`: words and small views that those share.
 * - `apps/`: the installed apps, since they can bring routines of their own.
 */
export * from "./apps/appsCache";
export { useAppsTranslation } from "./apps/useAppsTranslation";
export { listenForRuns } from "./executor/listenForRuns";
export { connectRoutines } from "./needs";
export { followRoutines } from "./stores/followRoutines";
export { useRoutinesStore } from "./stores/routinesStore";
export { isRoutineUnread, useRoutineUnreadStore } from "./stores/unreadStore";
export * from "./views";
