import { usePromptInputStore } from "../../chat";
import { DbBrowser } from "../../database";
import {
  AppIcon,
  BranchIcon,
  BugIcon,
  ChatIcon,
  DatabaseIcon,
  FolderIcon,
  GraphIcon,
  ScheduleIcon,
  SettingsIcon,
  SparkleIcon,
  TerminalIcon,
} from "../../kit";
import { ChatHistoryPanel, ChatsBadge, SourceControlBadge } from "../../panels";
import { FolderView } from "../../workspace";
import { AppsBadge, useAppsAction } from "../sidePanel/appsButton";
import { useCodeMapAction } from "../sidePanel/codeMapButton";
import {
  CompanionBadge,
  CompanionSlot,
  useCompanionAction,
  useIsCompanionOn,
} from "../sidePanel/companionButton";
import {
  useBugReportAction,
  useSettingsAction,
  useSourceControlAction,
  useTerminalAction,
} from "../sidePanel/railActions";
import type { RailEntry } from "../sidePanel/railEntry";
import { RoutinesBadge, useRoutinesAction } from "../sidePanel/routinesButton";

/** The buttons at the window's left edge, from top to bottom, and the side panels that they open. */
export const RAIL: readonly RailEntry[] = [
  {
    id: "folder",
    group: "top",
    title: "fileBrowser:sidePanel.fileExplorer",
    icon: FolderIcon,
    Panel: FolderView,
  },
  {
    id: "chatHistory",
    group: "top",
    title: "chat:history.title",
    icon: ChatIcon,
    Badge: ChatsBadge,
    Panel: ChatHistoryPanel,
  },
  {
    id: "routines",
    group: "top",
    title: "common:tabs.routines",
    icon: ScheduleIcon,
    Badge: RoutinesBadge,
    useAction: useRoutinesAction,
  },
  {
    id: "apps",
    group: "top",
    title: "common:tabs.apps",
    icon: AppIcon,
    Badge: AppsBadge,
    useAction: useAppsAction,
  },
  {
    id: "database",
    group: "top",
    title: "common:sidePanel.databaseBrowser",
    label: "common:sidePanel.databaseAlt",
    icon: DatabaseIcon,
    Panel: DbBrowser,
    // Only the prompts of manual mode include database tables.
    useIsOffered: () => usePromptInputStore(({ promptInput }) => promptInput.workflowMode === "manual"),
  },
  {
    id: "terminal",
    group: "top",
    title: "settings:tabs.terminal.alt",
    icon: TerminalIcon,
    useAction: useTerminalAction,
  },
  {
    id: "sourceControl",
    group: "bottom",
    title: "common:sidePanel.sourceControlAlt",
    icon: BranchIcon,
    Badge: SourceControlBadge,
    useAction: useSourceControlAction,
  },
  {
    id: "companion",
    group: "bottom",
    title: "common:sidePanel.companionTitle",
    icon: SparkleIcon,
    Badge: CompanionBadge,
    Panel: CompanionSlot,
    useAction: useCompanionAction,
    useIsOffered: useIsCompanionOn,
  },
  {
    id: "graph",
    group: "bottom",
    title: "common:sidePanel.graphAlt",
    icon: GraphIcon,
    useAction: useCodeMapAction,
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
