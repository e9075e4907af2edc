/*
 * Keeps the known terminal profiles and the id of the default one. Detection merges what the host
 * finds with what is stored under one key, and choosing a default writes the user's own profiles
 * and the choice back to that key. Errors are logged instead of thrown, and `isDetected` becomes
 * true even then.
 */
import { create } from "zustand";
import { isRecord, type TerminalProfile } from "../../../contract";
import { LogCategory, logger } from "../../core";
import { BranchIcon, type Icon, ShellIcon, TerminalIcon } from "../../kit";

interface TerminalProfileState {
  /** first the profiles that the host has found, then the user's own */
  profiles: TerminalProfile[];
  defaultProfileId: string | null;
  isDetected: boolean;
  /** asks the host only once, even if called again */
  detectProfiles(): Promise<void>;
  setDefaultProfile(id: string): void;
  getDefaultProfile(): TerminalProfile | undefined;
}

const KEY = "terminalProfiles";

async function readStored(): Promise<{ own: TerminalProfile[]; chosenId?: unknown }> {
  try {
    const value = await window.storeAPI.get(KEY);
    // Both JSON text and an already parsed object are accepted. Anything that isn't a record
    // counts as nothing stored.
    const stored: unknown = typeof value === "string" ? JSON.parse(value) : value;
    if (!isRecord(stored)) return { own: [] };
    const listed: TerminalProfile[] = Array.isArray(stored.userProfiles) ? stored.userProfiles : [];
    // Entries without an id or a path are dropped. The source is set here because
    // `setDefaultProfile` saves only profiles whose source is "user".
    return {
      own: listed.filter((one) => one?.id && one.path).map((one) => ({ ...one, source: "user" })),
      chosenId: stored.defaultProfileId,
    };
  } catch (error) {
    logger.debug(LogCategory.RENDERER, "No persisted terminal profiles found: {}", error);
    return { own: [] };
  }
}

export const useTerminalProfileStore = create<TerminalProfileState>()((set, get) => {
  let detecting: Promise<void> | undefined;

  async function detect(): Promise<void> {
    try {
      // `readStored` catches its own errors, so unreadable storage costs only the user's profiles
      // and choice, not the detected ones.
      const [detected, { own, chosenId }] = await Promise.all([
        window.terminalAPI.detectProfiles(),
        readStored(),
      ]);
      const profiles = [...detected, ...own];
      // A stored id that matches no profile gives way to the first one: with profiles a and b, a
      // stored "c" selects a.
      set({
        profiles,
        defaultProfileId: (profiles.find(({ id }) => id === chosenId) ?? profiles[0])?.id ?? null,
      });
    } catch (error) {
      logger.error(LogCategory.RENDERER, "Failed to detect terminal profiles: {}", error);
    }
    set({ isDetected: true });
  }

  return {
    profiles: [],
    defaultProfileId: null,
    isDetected: false,
    // The promise is kept after a failure too, so detection isn't tried again until the page
    // reloads.
    detectProfiles: () => (detecting ??= detect()),
    setDefaultProfile: (defaultProfileId) => {
      set({ defaultProfileId });
      const userProfiles = get().profiles.filter(({ source }) => source === "user");
      window.storeAPI
        .set(KEY, { userProfiles, defaultProfileId })
        .catch((error) =>
          logger.error(LogCategory.RENDERER, "Failed to persist terminal profiles: {}", error),
        );
    },
    getDefaultProfile: () => get().profiles.find(({ id }) => id === get().defaultProfileId),
  };
});

const ICONS: Record<string, Icon | undefined> = { git: BranchIcon, powershell: ShellIcon, cmd: ShellIcon };

export const getTerminalProfileIcon = (icon: string): Icon => ICONS[icon] ?? TerminalIcon;
