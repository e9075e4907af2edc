/**
 * Joins the rooms into a program. `startWindow` connects them (`connect.ts`), has the stores follow the host
 * (`start/initStores.ts`) and mounts the views: the sign-in gate, the window's project, and in it
 * `app/AppRoot.tsx`, which shows the landing or the layout of an open project. `features/` lists what each
 * feature adds.
 *
 * The layout keeps its own sizes (`layout/layoutStore.ts`). What lies in the panes belongs to the project's
 * tabs.
 */

export { startWindow } from "./start/startWindow";
