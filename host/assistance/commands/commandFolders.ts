import { homedir } from "node:os";
import { join } from "node:path";

export interface CommandFolder {
  path: string;
  source: string;
  /** the end of the commands' file names */
  ending: string;
  project?: string;
  isShipped?: boolean;
}

interface OwnFolders {
  shippedCommandsDir: string;
  commandsDir: string;
}

/**
 * Lists the folders that can contain slash commands. If two commands have the same name, the one from the earlier
 * folder is used.
 */
export function commandFolders(project: string | null, own: OwnFolders, home = homedir()): CommandFolder[] {
  const at = (source: string, path: string, ending = ".md") => ({ source, path, ending });
  return [
    ...(project
      ? [
          at("vantre", join(project, ".vantre", "commands")),
          at("claude", join(project, ".claude", "commands")),
          at("cursor", join(project, ".cursor", "commands")),
          at("copilot", join(project, ".github", "prompts"), ".prompt.md"),
          at("windsurf", join(project, ".windsurf", "workflows")),
        ].map((folder) => ({ ...folder, project }))
      : []),
    at("vantre", own.commandsDir),
    at("claude", join(home, ".claude", "commands")),
    at("cursor", join(home, ".cursor", "commands")),
    { ...at("vantre", own.shippedCommandsDir), isShipped: true },
  ];
}
