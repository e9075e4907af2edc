/*
 * Wraps each view in `lazyView` with a dynamic import, so its module is requested by a loader
 * instead of a static import.
 */
import { lazyView } from "../kit";

export const MessageDiffView = lazyView(
  async () => (await import("./messageDiff/MessageDiffView")).MessageDiffView,
);
export const ReviewChangesSidePanel = lazyView(
  async () => (await import("./reviewViews/ReviewChangesSidePanel")).ReviewChangesSidePanel,
);
export const ReviewTabView = lazyView(
  async () => (await import("./reviewViews/ReviewTabView")).ReviewTabView,
);
