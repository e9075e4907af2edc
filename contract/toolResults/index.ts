export * from "./argumentSummaries";
export * from "./cancelled";
export * from "./eviction";
export * from "./resultFiles";
export * from "./toolNames";
