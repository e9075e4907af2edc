/** Small helpers around a chat: slash commands, suggested prompts, the agent's memory and phone access. */

export interface SlashCommand {
  name: string;
  type: "builtin" | "mcp_prompt" | "skill" | (string & {});
  content?: string;
  description?: string;
  argumentHint?: string;
  filePath?: string;
  source?: string;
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

export interface ProjectSuggestions {
  suggestions: PromptSuggestion[] | null;
  isGenerating: boolean;
}

export interface RemoteAccessStatus {
  status: string;
  reason?: string;
  [field: string]: unknown;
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

  "shortcuts:get-project"(project: string, context?: unknown): ProjectSuggestions;
  "shortcuts:refresh-project"(project: string, context?: unknown): ProjectSuggestions;
  "shortcuts:consume-slot"(project: string, kind: string, prompt: string, context?: unknown): void;

  "memory:getReminderState"(project: string): string | null;
  "memory:list"(query: unknown): unknown;
  "memory:forget"(scope: unknown, id: unknown): void;
  "memory:edit"(scope: unknown, id: unknown, content: unknown): void;

  "remote-access:get-status"(): RemoteAccessStatus;
  "remote-access:set-enabled"(enabled: boolean): RemoteAccessStatus;
}

export interface AssistanceEvents {
  "slashcommands:updated"(): void;
  "shortcuts:updated"(update: ProjectSuggestions & { projectPath: string }): void;
  "remote-access:status-changed"(status: RemoteAccessStatus): void;
}
