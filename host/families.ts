import { accountChannels } from "./account/channels";
import { agentChannels } from "./agent/channels";
import type { Agent } from "./agent/openAgent";
import { applicationChannels } from "./application/channels";
import type { Log } from "./application/log";
import type { Apps } from "./apps/openApps";
import { assistanceChannels } from "./assistance/channels";
import type { BrowserTabs } from "./browser/openBrowserTabs";
import type { AnyFamily, FindHandler, MessageHandlers, RequestHandlers } from "./channels";
import { chatsChannels } from "./chats/channels";
import type { OpenChats } from "./chats/openChats";
import type { Ending } from "./ending";
import { fileChangesChannels } from "./fileChanges/channels";
import type { FileChanges } from "./fileChanges/fileChanges";
import { filesChannels } from "./files/channels";
import type { FolderPicker } from "./files/folderPicker/folderPicker";
import type { Media } from "./files/media/media";
import { type FirstUse, handlerIn } from "./firstUse";
import { hooksChannels } from "./hooks/channels";
import type { Hooks } from "./hooks/openHooks";
import { laterFamilies } from "./laterFamilies";
import type { Mcp } from "./mcp/openMcp";
import { modelsChannels } from "./models/channels";
import { createHostModels } from "./models/hostModels";
import type { LocalServers } from "./models/localServers";
import type { CallModel } from "./models/modelCall";
import type { ModelNotes } from "./models/openModelNotes";
import { routinesChannels } from "./routines/channels";
import type { Routines } from "./routines/openRoutines";
import { settingsChannels } from "./settings/channels";
import type { Settings } from "./settings/openSettings";
import type { Vault } from "./settings/openVault";
import type { Skills } from "./skills/openSkills";
import { sourceControlChannels } from "./sourceControl/channels";
import type { KnownProjects } from "./storage/knownProjects";
import type { StudioProjects } from "./studio/studioProjects";
import type { Threads } from "./threads/threads";
import { turnsChannels } from "./turns/channels";
import type { OpenTurns } from "./turns/openTurns";
import type { Profile } from "./voice/profile/openProfile";
import { speechChannels } from "./voice/speech/channels";
import type { Speech } from "./voice/speech/createSpeech";
import { windowsChannels } from "./windows/channels";
import type { Targets } from "./windows/openTargets";
import type { QuitExchange } from "./windows/quit";
import type { WindowProjects } from "./windows/windowProjects";
import type { Windows } from "./windows/windows";

/** What the families share; each is handed the ones it uses. */
export interface Services {
  /** where the program keeps its own files */
  dataDir: string;
  /** the documentation that comes with the program */
  docsDir: string;
  /** the user's own skills and slash commands */
  skillsDir: string;
  commandsDir: string;
  /** the skills and slash commands that come with the program */
  shippedSkillsDir: string;
  shippedCommandsDir: string;
  known: KnownProjects;
  windows: Windows;
  /** where a browser finds the window's page; known once the host serves it */
  windowAddress(): string;
  /** opens the window with this id; a host without windows of its own prints the address */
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
  /** what the companion knows about the user */
  profile: FirstUse<Profile>;
  log: Log;
  quit: QuitExchange;
  ending: Ending;
  /** what starts this program with this data folder */
  startCommand: string[];
  /** for work that would hold the host's loop */
  threads: Threads;
  fileChanges: FileChanges;
  browserTabs: FirstUse<BrowserTabs>;
}

/** Joins the families into one handler for every channel; a channel without one doesn't compile. */
export function createHandlers(services: Services): FindHandler {
  const hostModels = createHostModels(services);
  const { folders, ...files } = filesChannels(services);
  const atStart = [
    accountChannels(),
    agentChannels(services),
    applicationChannels(services),
    assistanceChannels({ ...services, hostModels }),
    chatsChannels(services),
    fileChangesChannels(services),
    files,
    hooksChannels(services),
    modelsChannels({ ...services, hostModels }),
    routinesChannels(services),
    settingsChannels(services),
    sourceControlChannels({ ...services, hostModels }),
    speechChannels(services),
    turnsChannels(services),
    windowsChannels(services),
  ] as const;
  const later = laterFamilies({ ...services, hostModels, folders });

  type Every = (typeof atStart)[number] | NonNullable<(typeof later)[number]["handlers"]>;
  const join = <Kind extends keyof AnyFamily>(kind: Kind): Union<Every[Kind]> =>
    Object.assign({}, ...atStart.map((family) => family[kind]));
  const joined: { requests: RequestHandlers; messages: MessageHandlers } = {
    requests: join("requests"),
    messages: join("messages"),
  };
  return (kind, channel) =>
    handlerIn(joined, kind, channel) ?? later.find((family) => family.takes(channel))?.find(kind, channel);
}

type Union<T> = (T extends unknown ? (part: T) => void : never) extends (whole: infer All) => void
  ? All
  : never;
