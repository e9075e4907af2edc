import { lazyView } from "../kit";

export const MessageDiffView = lazyView(
  async () => (await import("./messageDiff/MessageDiffView")).MessageDiffView,
);
export const ReviewTabView = lazyView(
  async () => (await import("./reviewViews/ReviewTabView")).ReviewTabView,
);
