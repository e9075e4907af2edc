import { ignore, refuse } from "../refuse";

export const fileChangesChannels = () => ({
  requests: refuse("This part of Vantre", [
    "fcs:list",
    "fcs:stats",
    "fcs:delete-chat",
    "fcs:revertFile",
    "fcs:revertAll",
    "fcs:clearCompleted",
    "fcs:setCompleted",
    "fcs:writeReviewMerged",
    "fcs:writeReviewMergedBatch",
    "fcs:restoreSnapshot",
    "fcs:start-watch",
    "fcs:stop-watch",
  ]),
  messages: ignore([]),
});
