import { create } from "zustand";
import { SettingsTab } from "../settingsTabs";

interface SettingsModalState {
  /** stays while the settings are closed, so that they open again where they were */
  activeTab: SettingsTab;
  setActiveTab: (tab: SettingsTab) => void;
  /** whether the settings cover the window */
  isOpen: boolean;
  setOpen: (open: boolean) => void;
}

export const useSettingsModalStore = create<SettingsModalState>()((set) => ({
  activeTab: SettingsTab.MODELS,
  setActiveTab: (activeTab) => set({ activeTab }),
  isOpen: false,
  setOpen: (isOpen) => set({ isOpen }),
}));
