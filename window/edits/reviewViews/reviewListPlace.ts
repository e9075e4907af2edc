import { create } from "zustand";

export const useReviewListPlace = create(() => ({
  /** whether the side panel is open and shows files */
  isInSidePanel: true,
  /** whether the user has searched the project's files since the review came to the front */
  isSearching: false,
}));

/** A review's list of files is in the side panel, unless that's closed or shows something else. Then it's in the tab. */
export const useIsListInSidePanel = (): boolean =>
  useReviewListPlace(({ isInSidePanel, isSearching }) => isInSidePanel && !isSearching);
