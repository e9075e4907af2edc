/**
 * The studio: the layout for work that isn't code, with projects that have instructions, documents and chats.
 *
 * - `store/` holds the projects with their chats, and the page that is shown. To open something in another project, a
 *   view queues an action (`projectActions.ts`). The window then changes to that project, and
 *   `frame/StudioPendingActionRunner` runs the action.
 * - `sidebar/`, `pages/` and `dialogs/` are the views. `frame/` is what surrounds the panes, and `parts/` are small
 *   components that all of them share.
 * - `dispatch/` is for phone access, if the host offers it.
 * - `landing/` is the start page of a window without a project in the code layout.
 */
export { ProjectLanding } from "./landing/ProjectLanding";
export { studioForRoomsBelow } from "./store/forRoomsBelow";
export { newLooseChat, openStudioTab } from "./store/projectActions";
export { useStudioSidebarStore } from "./store/sidebarStore";
export { useAreTabsCovered, useStudioPage, useStudioProjectsStore } from "./store/studioProjectsStore";
export * from "./views";
