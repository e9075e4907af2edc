import type { Agent } from "../agent/openAgent";
import type { Log } from "../application/log";
import type { OpenChats } from "../chats/openChats";
import type { Ending } from "../ending";
import type { FolderPicker } from "../files/folderPicker/folderPicker";
import type { KnownProjects } from "../storage/knownProjects";
import type { OpenTurns } from "../turns/openTurns";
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
  /** opens the window with this id */
  showWindow(windowId: string): Promise<void>;
}
