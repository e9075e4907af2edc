/**
 * Combines all folders of `window/` into the program. `startWindow` connects them (`connect.ts`), connects the stores
 * with the host (`start/initStores.ts`) and mounts the views: the sign-in page, the window's project, and in it
 * `app/AppRoot.tsx`, which shows the start page or the layout of an open project. `features/` lists what each feature
 * adds to the window.
 *
 * `layout/layoutStore.ts` stores the sizes of the layout. The contents of the panes are stored with the project's tabs.
 */

export { startWindow } from "./start/startWindow";
