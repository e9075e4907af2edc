import { useCallback, useEffect } from "react";
import { getProjectStoreState } from "../../core";
import { readSettingsTab } from "../settingsTabs";
import { SettingsModal } from "./SettingsModal";
import { useSettingsModalStore } from "./settingsModalStore";
import type { SettingsPages } from "./settingsPages";

/**
 * The settings of a window. Any view opens them with the window event "open-settings", whose detail may name
 * a `tab`, and closes them with "close-settings".
 */
export function WindowSettings({ pages }: { pages: SettingsPages }) {
  const isOpen = useSettingsModalStore((state) => state.isOpen);
  const close = useCallback(() => useSettingsModalStore.getState().setOpen(false), []);

  useEffect(() => useSettingsModalStore.setState({ offeredTabs: Object.keys(pages) }), [pages]);
  useEffect(() => getProjectStoreState()?.setSettingsOpen(isOpen), [isOpen]);
  useEffect(() => {
    const open = (event: Event) => {
      const { setActiveTab, setOpen } = useSettingsModalStore.getState();
      const tab = readSettingsTab((event as CustomEvent<{ tab?: unknown } | null>).detail?.tab);
      if (tab) setActiveTab(tab);
      setOpen(true);
    };
    window.addEventListener("open-settings", open);
    window.addEventListener("close-settings", close);
    return () => {
      window.removeEventListener("open-settings", open);
      window.removeEventListener("close-settings", close);
    };
  }, [close]);

  return <SettingsModal pages={pages} isOpen={isOpen} onClose={close} />;
}
