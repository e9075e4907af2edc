/**
 * The developer's panels.
 *
 * `terminal/`: the host runs the shells and `terminalStore` mirrors them. A terminal gets its `Emulator` when it
 * is first shown and keeps it for life; a view only lends it a place. `terminalOutput` tells the host what has
 * been drawn, and the host holds a program that prints faster than that.
 *
 * `sourceControl/`: one store, filled by `loads` and changed by `writes`. `SourceControlFollower` keeps it true
 * to the repository, whoever changes that.
 *
 * `history/`: a view of the project's chat registry, with no data of its own.
 */
export { ChatsBadge } from "./history/ChatsBadge";
export { SourceControlBadge, useWorkingFileCount } from "./sourceControl/SourceControlBadge";
export { awaitTerminal } from "./terminal/terminalKeys";
export { useTerminalRequests } from "./terminal/useTerminalRequests";
export * from "./views";
