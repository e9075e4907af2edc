export * from "./argumentSummaries";
export * from "./cancelled";
export * from "./eviction";
export * from "./printedText";
export * from "./resultFiles";
export * from "./toolNames";
