import type { Services } from "../families";

export type BenchmarkNeeds = Pick<
  Services,
  | "dataDir"
  | "windows"
  | "projects"
  | "chats"
  | "turns"
  | "agent"
  | "picker"
  | "ending"
  | "log"
  | "showWindow"
>;
