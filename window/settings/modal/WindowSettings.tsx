import { useCallback, useEffect } from "react";
import { useWindowEvent } from "../../kit";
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
  useWindowEvent("close-settings", close);
  useWindowEvent("open-settings", (detail) => {
    const { setActiveTab, setOpen } = useSettingsModalStore.getState();
    const tab = readSettingsTab(detail?.tab);
    if (tab) setActiveTab(tab);
    setOpen(true);
  });

  return <SettingsModal pages={pages} isOpen={isOpen} onClose={close} />;
}
