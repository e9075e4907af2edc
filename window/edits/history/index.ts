// This folder is loaded on first use, since users rarely act on an edit whose file was changed by a later message.
export * from "./HistoricalEditValidator";
export * from "./HistoricalRemergeService";
export * from "./types";
