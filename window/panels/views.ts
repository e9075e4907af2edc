/*
 * Wraps each view in a loader that imports its module with `import()`, so a bundler can split that
 * code off and fetch it when the loader runs. The loaders resolve to the named component itself,
 * not to the module. A static import of the same module elsewhere could undo the split.
 */
import { lazyView, type SettingsPageProps } from "../kit";

export const TerminalPane = lazyView(async () => (await import("./terminal/TerminalPane")).TerminalPane);
export const TerminalSettingsPage = lazyView<SettingsPageProps>(
  async () => (await import("./terminal/TerminalSettingsPage")).TerminalSettingsPage,
);
export const SourceControlFollower = lazyView(
  async () => (await import("./sourceControl/SourceControlFollower")).SourceControlFollower,
);
export const SourceControlPanel = lazyView<object>(
  async () => (await import("./sourceControl/SourceControlPanel")).SourceControlPanel,
);
export const SourceControlTab = lazyView<object>(
  async () => (await import("./sourceControl/diff/SourceControlTab")).SourceControlTab,
);
export const ChatHistoryPanel = lazyView<object>(
  async () => (await import("./history/ChatHistoryPanel")).ChatHistoryPanel,
);
export const DeleteChatConfirmModal = lazyView(
  async () => (await import("./history/DeleteChatConfirmModal")).DeleteChatConfirmModal,
);
