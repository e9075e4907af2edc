/*
 * Lists what the benchmarks take from the rest of the host. `openBenchmarks` spreads the object
 * into what it opens, and `createCaseChats` picks the fields it uses, so a new field reaches them
 * without further wiring.
 */
import type { Agent } from "../agent/openAgent";
import type { OpenChats } from "../chats/openChats";
import type { FolderPicker } from "../files/folderPicker/folderPicker";
import type { KnownProjects } from "../storage/knownProjects";
import type { Log } from "../storage/log";
import type { OpenTurns } from "../turns/openTurns";
import type { Ending } from "../windows/ending";
import type { WindowProjects } from "../windows/windowProjects";
import type { Windows } from "../windows/windows";

export interface BenchmarkNeeds {
  dataDir: string;
  known: KnownProjects;
  windows: Windows;
  projects: WindowProjects;
  chats: OpenChats;
  turns: OpenTurns;
  agent: Agent;
  picker: FolderPicker;
  ending: Ending;
  log: Log;
  showWindow(windowId: string): Promise<void>;
}
