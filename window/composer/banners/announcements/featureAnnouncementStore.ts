import { create } from "zustand";
import { isRecord } from "../../../../contract";
import { appStorage } from "../../../core";

const STORAGE_KEY = "featureAnnouncements";
/** An earlier version stored here that its only announcement was dismissed. */
const OLDER_KEY = "routinesAnnouncementDismissed";

interface FeatureAnnouncementStore {
  /** the announcements that the user has opened or dismissed, by id */
  seen: Readonly<Record<string, unknown>>;
  markSeen(id: string): void;
}

function loadSeenAnnouncements(): Record<string, unknown> {
  const stored = appStorage.getItem(STORAGE_KEY);
  const seen = isRecord(stored) ? { ...stored } : {};
  if (!("routines" in seen) && appStorage.getItem(OLDER_KEY) === true) seen.routines = true;
  return seen;
}

export const useFeatureAnnouncementStore = create<FeatureAnnouncementStore>()((set, get) => ({
  seen: loadSeenAnnouncements(),
  markSeen: (id) => {
    if (get().seen[id]) return;
    const seen = { ...get().seen, [id]: true };
    appStorage.setItem(STORAGE_KEY, seen);
    set({ seen });
  },
}));
