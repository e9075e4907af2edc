/** Small helpers around a chat: slash commands, suggested prompts, the agent's memory and phone access. */

export interface SlashCommand {
  name: string;
  type: "builtin" | "mcp_prompt" | "skill" | (string & {});
  content?: string;
  description?: string;
  argumentHint?: string;
  filePath?: string;
  source?: string;
  /** the command comes with the program, so the window translates its description */
  isShipped?: boolean;
  manualOnly?: boolean;
  enabled?: boolean;
  shadowedBy?: string;
}

export interface PromptSuggestion {
  kind: string;
  title: string;
  emoji?: string;
  prompt: string;
}

export interface SuggestionContext {
  projectDescription?: string;
  locale?: string;
  activeProviderIsLocal?: boolean;
}

export interface ProjectSuggestions {
  suggestions: PromptSuggestion[] | null;
  isGenerating: boolean;
}

/** Whether phones can reach the chats on this computer. */
export interface RemoteAccessStatus {
  isEnabled: boolean;
  /** an environment variable keeps remote access on, so the user can't switch it */
  isForcedByEnv: boolean;
  connection: "connected" | "connecting" | "unregistered" | "unavailable" | "off";
  attachedClientCount: number;
  deviceName: string;
  relayUrl: string;
  /** why remote access is off */
  reason?: string;
}

/** Something that the agent remembers about a project. */
export interface ProjectMemoryEntry {
  /** the entry's file, which identifies it */
  file: string;
  title: string;
  description: string;
  /** the index doesn't list the entry, so the agent doesn't know of it */
  orphaned: boolean;
}

export interface AssistanceRequests {
  "slashcommand:get-commands"(): SlashCommand[];
  "slashcommand:reload-commands"(): SlashCommand[];
  "slashcommand:get-command"(name: string): SlashCommand | null;
  "slashcommand:get-commands-directory"(): string;
  "slashcommand:execute-builtin"(call: {
    commandName: string;
    args: string;
    chatId: string;
    projectPath: string;
  }): { success: boolean; message?: string };

  "shortcuts:get-project"(project: string, context?: SuggestionContext): ProjectSuggestions;
  "shortcuts:refresh-project"(project: string, context?: SuggestionContext): ProjectSuggestions;
  "shortcuts:consume-slot"(project: string, kind: string, prompt: string, context?: SuggestionContext): void;

  "memory:getReminderState"(project: string): string | null;
  "memory:list"(project: string): ProjectMemoryEntry[];
  "memory:forget"(project: string, file: string): boolean;
  "memory:edit"(project: string, file: string, description: string): boolean;

  "remote-access:get-status"(): RemoteAccessStatus;
  "remote-access:set-enabled"(enabled: boolean): RemoteAccessStatus;
}

export interface AssistanceEvents {
  "slashcommands:updated"(): void;
  "shortcuts:updated"(update: ProjectSuggestions & { projectPath: string }): void;
  "remote-access:status-changed"(status: RemoteAccessStatus): void;
}
