import { create } from "zustand";
import { SettingsTab } from "../settingsTabs";

interface SettingsModalState {
  /** kept while the settings are closed, so that they open at the same page */
  activeTab: SettingsTab;
  setActiveTab: (tab: SettingsTab) => void;
  isOpen: boolean;
  /** the tabs that have a page in this window */
  offeredTabs: string[];
  setOpen: (open: boolean) => void;
}

export const useSettingsModalStore = create<SettingsModalState>()((set, get) => ({
  activeTab: SettingsTab.MODELS,
  setActiveTab: (activeTab) => set({ activeTab }),
  isOpen: false,
  offeredTabs: [],
  setOpen: (isOpen) => {
    // Some fields save when they lose the focus. A removed field gets no blur event, so it must lose the
    // focus before.
    if (!isOpen && get().isOpen) document.querySelector<HTMLElement>(".settings-tab-content :focus")?.blur();
    set({ isOpen });
  },
}));
