import { accountChannels } from "./account/channels";
import { agentChannels } from "./agent/channels";
import type { Agent } from "./agent/openAgent";
import { applicationChannels } from "./application/channels";
import type { Log } from "./application/log";
import { appsChannels } from "./apps/channels";
import type { Apps } from "./apps/openApps";
import { assistanceChannels } from "./assistance/channels";
import { benchmarksChannels } from "./benchmarks/channels";
import { browserChannels } from "./browser/channels";
import type { BrowserTabs } from "./browser/openBrowserTabs";
import type { MessageHandlers, RequestHandlers } from "./channels";
import { chatsChannels } from "./chats/channels";
import type { OpenChats } from "./chats/openChats";
import { codeMapChannels } from "./codeMap/channels";
import { databasesChannels } from "./databases/channels";
import type { Ending } from "./ending";
import { fileChangesChannels } from "./fileChanges/channels";
import type { FileChanges } from "./fileChanges/fileChanges";
import { filesChannels } from "./files/channels";
import type { FolderPicker } from "./files/folderPicker/folderPicker";
import type { Media } from "./files/media/media";
import { hooksChannels } from "./hooks/channels";
import type { Hooks } from "./hooks/openHooks";
import { localEngineChannels } from "./localEngine/channels";
import { mcpChannels } from "./mcp/channels";
import type { Mcp } from "./mcp/openMcp";
import { modelsChannels } from "./models/channels";
import { createHostModels } from "./models/hostModels";
import type { CallModel } from "./models/modelCall";
import { routinesChannels } from "./routines/channels";
import type { Routines } from "./routines/openRoutines";
import { settingsChannels } from "./settings/channels";
import type { Settings } from "./settings/openSettings";
import type { Vault } from "./settings/openVault";
import { skillsChannels } from "./skills/channels";
import type { Skills } from "./skills/openSkills";
import { sourceControlChannels } from "./sourceControl/channels";
import { studioChannels } from "./studio/channels";
import type { StudioProjects } from "./studio/studioProjects";
import { taskGraphChannels } from "./taskGraph/channels";
import { terminalsChannels } from "./terminals/channels";
import type { Threads } from "./threads/threads";
import { turnsChannels } from "./turns/channels";
import type { OpenTurns } from "./turns/openTurns";
import { dictationChannels } from "./voice/channels";
import { companionChannels } from "./voice/companion/channels";
import { onboardingChannels } from "./voice/onboarding/channels";
import { profileChannels } from "./voice/profile/channels";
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
  speech: Speech;
  studio: StudioProjects;
  apps: Apps;
  profile: Profile;
  log: Log;
  quit: QuitExchange;
  ending: Ending;
  /** what starts this program with this data folder */
  startCommand: string[];
  /** for work that would hold the host's loop */
  threads: Threads;
  fileChanges: FileChanges;
  browserTabs: BrowserTabs;
}

/** Joins the families into one handler for every channel; a channel without one doesn't compile. */
export function createHandlers(services: Services): { requests: RequestHandlers; messages: MessageHandlers } {
  const hostModels = createHostModels(services);
  const { folders, ...files } = filesChannels(services);
  const families = {
    account: accountChannels(),
    agent: agentChannels(services),
    application: applicationChannels(services),
    apps: appsChannels(services),
    assistance: assistanceChannels({ ...services, hostModels }),
    benchmarks: benchmarksChannels(services),
    browser: browserChannels(services),
    chats: chatsChannels(services),
    codeMap: codeMapChannels({ ...services, hostModels, folders }),
    databases: databasesChannels({ ...services, folders }),
    companion: companionChannels({ ...services, hostModels }),
    dictation: dictationChannels(services),
    fileChanges: fileChangesChannels(services),
    files,
    hooks: hooksChannels(services),
    localEngine: localEngineChannels(services),
    mcp: mcpChannels(services),
    models: modelsChannels({ ...services, hostModels }),
    onboarding: onboardingChannels(services),
    profile: profileChannels(services),
    routines: routinesChannels(services),
    settings: settingsChannels(services),
    skills: skillsChannels(services),
    sourceControl: sourceControlChannels({ ...services, hostModels }),
    speech: speechChannels(services),
    taskGraph: taskGraphChannels(services),
    studio: studioChannels({ ...services, folders }),
    terminals: terminalsChannels(services),
    turns: turnsChannels(services),
    windows: windowsChannels(services),
  };
  return { requests: join(families, "requests"), messages: join(families, "messages") };
}

type Union<T> = (T extends unknown ? (part: T) => void : never) extends (whole: infer All) => void
  ? All
  : never;

function join<Kind extends "requests" | "messages", Parts extends Record<string, Record<Kind, object>>>(
  families: Parts,
  kind: Kind,
): Union<Parts[keyof Parts][Kind]> {
  return Object.assign({}, ...Object.values(families).map((family) => family[kind]));
}
