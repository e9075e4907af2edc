/**
 * The studio: projects with instructions, documents and chats, for work that isn't code.
 *
 * - `store/`: the projects and their chat rows, the page that shows, and the one action that waits for its
 *   project. A view never opens something of another project itself: it queues it (`projectActions.ts`), the
 *   window goes there, and `frame/StudioPendingActionRunner` carries it out.
 * - `sidebar/`, `pages/`, `dialogs/`; `frame/` is what stands around the panes, `parts/` what they all share.
 * - `dispatch/`: phone access, for a host that offers it.
 * - `landing/`: what the window for code shows without a project.
 */
export { ProjectLanding } from "./landing/ProjectLanding";
export { studioForRoomsBelow } from "./store/forRoomsBelow";
export { newLooseChat, openStudioTab } from "./store/projectActions";
export { useStudioSidebarStore } from "./store/sidebarStore";
export { useAreTabsCovered, useStudioPage, useStudioProjectsStore } from "./store/studioProjectsStore";
export * from "./views";
