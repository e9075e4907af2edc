/**
 * The developer's panels.
 *
 * `terminal/`: the host runs the shells, and `terminalStore` mirrors them. A terminal gets its `Emulator` when it's
 * first shown and keeps it until it ends; views only display it. `terminalOutput` reports to the host what has been
 * drawn, so that the host can pause programs that print faster.
 *
 * `sourceControl/`: one store, which `loads` fills. `writes` runs the git commands that change something.
 * `SourceControlFollower` reloads the store when the repository changes, for example from a terminal.
 *
 * `history/`: a view of the project's chats, without data of its own.
 */
export { ChatsBadge } from "./history/ChatsBadge";
export { SourceControlBadge, useWorkingFileCount } from "./sourceControl/SourceControlBadge";
export { awaitTerminal } from "./terminal/terminalKeys";
export { useTerminalRequests } from "./terminal/useTerminalRequests";
export * from "./views";
