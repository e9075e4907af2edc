import { create } from "zustand";
import { SettingsTab } from "../settingsTabs";

interface SettingsModalState {
  /** stays while the settings are closed, so that they open again where they were */
  activeTab: SettingsTab;
  setActiveTab: (tab: SettingsTab) => void;
  /** whether the settings cover the window */
  isOpen: boolean;
  /** those that have a page in this window */
  offeredTabs: string[];
  setOpen: (open: boolean) => void;
}

export const useSettingsModalStore = create<SettingsModalState>()((set, get) => ({
  activeTab: SettingsTab.MODELS,
  setActiveTab: (activeTab) => set({ activeTab }),
  isOpen: false,
  offeredTabs: [],
  setOpen: (isOpen) => {
    // Some fields store their text when they are left, and one that is taken away isn't told so.
    if (!isOpen && get().isOpen) document.querySelector<HTMLElement>(".settings-tab-content :focus")?.blur();
    set({ isOpen });
  },
}));
