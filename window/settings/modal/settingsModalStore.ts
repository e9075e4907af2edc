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

export const useSettingsModalStore = create<SettingsModalState>()((set) => ({
  activeTab: SettingsTab.MODELS,
  setActiveTab: (activeTab) => set({ activeTab }),
  isOpen: false,
  offeredTabs: [],
  setOpen: (isOpen) => set({ isOpen }),
}));
