/**
 * Routines: prompts that an agent runs unattended. The host stores them and decides when one is due (`host/routines/`).
 * This folder shows and edits them, and runs a due one in the page that the host has chosen.
 *
 * - `stores/` holds the routines, and which runs the user hasn't seen yet. Views read and change routines only there.
 * - `executor/` creates the chat of a run, watches its turn and reports the result.
 * - `page/`, `list/`, `detail/` and `editor/` are the routines tab. `draft/` drafts a routine from one sentence.
 * - `texts/` and `parts/` are texts and small components that the views share.
 * - `apps/` holds the list of installed apps, because apps can create routines.
 */
export * from "./apps/appsCache";
export { useAppsTranslation } from "./apps/useAppsTranslation";
export { listenForRuns } from "./executor/listenForRuns";
export { connectRoutines } from "./needs";
export { useIsArchived } from "./parts/archived";
export { followRoutines } from "./stores/followRoutines";
export { useRoutinesStore } from "./stores/routinesStore";
export { isRoutineUnread, unseenFailures, useRoutineUnreadStore } from "./stores/unreadStore";
export * from "./views";
