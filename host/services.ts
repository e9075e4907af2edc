import type { Agent } from "./agent/openAgent";
import type { Apps } from "./apps/openApps";
import type { BrowserTabs } from "./browser/openBrowserTabs";
import type { FirstUse } from "./channels/firstUse";
import type { OpenChats } from "./chats/openChats";
import type { FileChanges } from "./fileChanges/fileChanges";
import type { FolderPicker } from "./files/folderPicker/folderPicker";
import type { Media } from "./files/media/media";
import type { Hooks } from "./hooks/openHooks";
import type { Mcp } from "./mcp/openMcp";
import type { LocalServers } from "./models/localServers";
import type { CallModel } from "./models/modelCall";
import type { ModelNotes } from "./models/openModelNotes";
import type { Routines } from "./routines/openRoutines";
import type { Settings } from "./settings/openSettings";
import type { Vault } from "./settings/openVault";
import type { Skills } from "./skills/openSkills";
import type { KnownProjects } from "./storage/knownProjects";
import type { Log } from "./storage/log";
import type { StudioProjects } from "./studio/studioProjects";
import type { Threads } from "./threads/threads";
import type { OpenTurns } from "./turns/openTurns";
import type { Profile } from "./voice/profile/openProfile";
import type { Speech } from "./voice/speech/createSpeech";
import type { Ending } from "./windows/ending";
import type { Targets } from "./windows/openTargets";
import type { QuitExchange } from "./windows/quit";
import type { TellUser } from "./windows/tellUser";
import type { WindowProjects } from "./windows/windowProjects";
import type { Windows } from "./windows/windows";

export interface Services {
  dataDir: string;
  docsDir: string;
  /** the folders of the user's own skills and slash commands */
  skillsDir: string;
  commandsDir: string;
  shippedSkillsDir: string;
  shippedCommandsDir: string;
  known: KnownProjects;
  windows: Windows;
  tellUser: TellUser;
  /** the address of the page that all of Vantre's windows show */
  windowAddress(): string;
  /** opens the window with this id, or prints its address if the host was started with --no-window */
  showWindow(windowId: string): Promise<void>;
  projects: WindowProjects;
  targets: Targets;
  settings: Settings;
  vault: Vault;
  chats: OpenChats;
  media: Media;
  turns: OpenTurns;
  agent: Agent;
  skills: Skills;
  mcp: Mcp;
  hooks: Hooks;
  picker: FolderPicker;
  routines: Routines;
  callModel: CallModel;
  modelNotes: ModelNotes;
  localServers: LocalServers;
  speech: Speech;
  studio: StudioProjects;
  apps: FirstUse<Apps>;
  /** what the voice companion knows about the user */
  profile: FirstUse<Profile>;
  log: Log;
  quit: QuitExchange;
  ending: Ending;
  /** the command that starts this program with this data folder */
  startCommand: string[];
  /** for work that would block the host's event loop */
  threads: Threads;
  fileChanges: FileChanges;
  browserTabs: FirstUse<BrowserTabs>;
}
