/*
 * Provides setters for on/off settings. Plain switches only change the state and save the
 * preference, and their setters are built from a list of names. The others also tell the host, and
 * their rejected host calls are ignored, so the state then keeps the chosen value.
 */
import type { Preferences } from "../../../../contract";
import { getStoreApi } from "../../settings/host";
import { savePreference } from "../../settings/savePreferences";
import type { StoreAccess } from "../state";

/**
 * Other fields map to never, which drops out of the union.
 */
type SwitchName = {
  [Name in keyof Preferences]: Preferences[Name] extends boolean ? Name : never;
}[keyof Preferences];

/**
 * A name added here gets its setter and the setter's type; satisfies refuses names of settings
 * that aren't boolean.
 */
const PLAIN_SWITCHES = [
  "enableWebSearch",
  "enableTabVerticalLayout",
  "enableGraphAugmentation",
  "enableTabNotificationSound",
  "autoAnswerQuestionsInTakeTheWheel",
  "sendCuedMessagesAfterTurn",
  "enableMcpResourceMentions",
  "enableMcpPromptSlashCommands",
  "enableGitHubIssueCreation",
  "enableDAGOrchestration",
] as const satisfies SwitchName[];
type PlainSwitch = (typeof PLAIN_SWITCHES)[number];

export type SwitchActions = Record<
  `set${Capitalize<PlainSwitch>}` | "setAutoCommitEnabled" | "setAutoPushEnabled" | "setBetaUpdatesEnabled",
  (on: boolean) => void
> & {
  /** changes the setting back if the operating system refuses */
  setStartOnBoot(on: boolean): Promise<void>;
  setMinimizeToTray(on: boolean): void;
};

export function createSwitchActions({ set }: StoreAccess): SwitchActions {
  const save = (name: SwitchName, on: boolean): Promise<boolean> => {
    set({ [name]: on });
    return savePreference(name, on);
  };
  const host = () => globalThis.window?.hostAPI;
  // enableWebSearch becomes setEnableWebSearch. The cast is needed because Object.fromEntries
  // loses the exact names.
  const plain = Object.fromEntries(
    PLAIN_SWITCHES.map((name) => [
      `set${name.charAt(0).toUpperCase()}${name.slice(1)}`,
      (on: boolean) => void save(name, on),
    ]),
  ) as Record<`set${Capitalize<PlainSwitch>}`, (on: boolean) => void>;

  return {
    ...plain,
    setAutoCommitEnabled: (on) => {
      void save("autoCommitEnabled", on);
      host()
        ?.autoCommit.setEnabled(on)
        .catch(() => {});
    },
    setAutoPushEnabled: (on) => {
      void save("autoPushEnabled", on);
      host()
        ?.autoPush.setEnabled(on)
        .catch(() => {});
    },
    setBetaUpdatesEnabled: async (on) => {
      // Awaited so that the host acts after the save has finished.
      await save("betaUpdatesEnabled", on);
      host()
        ?.applyBetaUpdatePreference()
        .catch(() => {});
    },
    setStartOnBoot: async (on) => {
      set({ startOnBoot: on });
      const applied = await getStoreApi()
        ?.setStartOnBoot(on)
        .catch(() => undefined);
      // Undefined means no store or a failed call; the chosen value then stays.
      if (typeof applied === "boolean" && applied !== on) set({ startOnBoot: applied });
    },
    setMinimizeToTray: (on) => {
      set({ minimizeToTray: on });
      getStoreApi()
        ?.setMinimizeToTray(on)
        .catch(() => {});
    },
  };
}
