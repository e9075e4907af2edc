import { create } from "zustand";

/** A review's list of files is in the side panel while the panel shows files, and otherwise in the review's tab. */
export const useReviewListPlace = create(() => ({ isInSidePanel: true }));
