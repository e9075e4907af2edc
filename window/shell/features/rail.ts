import { FolderView } from "../../edits";
import { BugIcon, FolderIcon, SettingsIcon } from "../../kit";
import { useBugReportAction, useSettingsAction } from "../sidePanel/railActions";
import type { RailEntry } from "../sidePanel/railEntry";

/** The buttons at the window's left edge, from the top, with the side panels that they show. */
export const RAIL: readonly RailEntry[] = [
  {
    id: "folder",
    group: "top",
    title: "fileBrowser:sidePanel.fileExplorer",
    icon: FolderIcon,
    Panel: FolderView,
  },
  {
    id: "bugReport",
    group: "bottom",
    title: "common:sidePanel.bugReport",
    icon: BugIcon,
    useAction: useBugReportAction,
  },
  {
    id: "settings",
    group: "bottom",
    title: "settings:sidePanel.applicationSettings",
    label: "settings:title",
    icon: SettingsIcon,
    useAction: useSettingsAction,
  },
];
