// Loaded on first use: few edits are acted on after a later message changed their file.
export * from "./HistoricalEditValidator";
export * from "./HistoricalRemergeService";
export * from "./types";
