import type { ComponentType } from "react";
import { AppNotificationStack, ClickedAppPackages } from "../../apps";
import { CompanionOverlays } from "../../companion";
import { EngineInUseModal } from "../../models";
import { TransientErrorToasts } from "../../notices";
import { PlanRunners } from "../../taskgraph";
import { MainWindowDictationHotkey } from "../../voice";
import { AppSettings } from "../dialogs/AppSettings";
import { SwitchProjectConfirmModal } from "../dialogs/SwitchProjectConfirmModal";
import { VantreDocsModal } from "../docs/VantreDocsModal";
import { FolderPickerHost } from "../folderPicker/FolderPickerHost";
import { BugReportModal } from "../reports/BugReportModal";
import { Updates } from "../updates/Updates";

// These components are always mounted, so they should be small: they listen, and render nothing until they are needed.

/** Mounted in every main window, with or without a project. */
export const WINDOW_OVERLAYS: Record<string, ComponentType<{ isOnboardingDone: boolean }>> = {
  AppSettings,
  SwitchProjectConfirmModal,
  EngineInUseModal,
  FolderPickerHost,
  TransientErrorToasts,
  AppNotificationStack,
  ClickedAppPackages,
  VantreDocsModal,
  Updates,
};

/** Mounted while a project is open, with access to its tabs. */
export const PROJECT_OVERLAYS: Record<string, ComponentType<{ projectPath: string }>> = {
  BugReportModal,
  CompanionOverlays,
  MainWindowDictationHotkey,
  PlanRunners,
};
