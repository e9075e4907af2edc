export * from "./argumentSummaries";
export * from "./eviction";
export * from "./resultFiles";
export * from "./toolNames";
