import { create } from "zustand";

/** A review's list of files stands in the side panel while that shows the files, and else in the review's tab. */
export const useReviewListPlace = create(() => ({ isInSidePanel: true }));
