/*
 * Gives each view to `lazyView` as a loader that imports the view's module dynamically and picks
 * its named export. No view is imported statically here, so a module that needs one can refer to
 * it without pulling in its code by a static import.
 */
import { lazyView } from "../kit";

export const StudioSidebar = lazyView(async () => (await import("./sidebar/StudioSidebar")).StudioSidebar);
export const StudioPageRouter = lazyView(
  async () => (await import("./pages/StudioPageRouter")).StudioPageRouter,
);
export const StudioChatHeader = lazyView(
  async () => (await import("./frame/StudioChatHeader")).StudioChatHeader,
);
export const StudioReopenPanel = lazyView<object>(
  async () => (await import("./frame/StudioReopenPanel")).StudioReopenPanel,
);
export const StudioPendingActionRunner = lazyView<object>(
  async () => (await import("./frame/StudioPendingActionRunner")).StudioPendingActionRunner,
);
export const DispatchRow = lazyView<object>(async () => (await import("./dispatch/DispatchRow")).DispatchRow);
export const StudioDispatchPage = lazyView<object>(
  async () => (await import("./dispatch/StudioDispatchPage")).StudioDispatchPage,
);
