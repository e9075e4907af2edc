import { join } from "node:path";
import type { ProjectPermissions } from "../../../contract";
import { fromHome } from "../../disk/fromHome";
import { createSaver } from "../../storage/createSaver";
import type { Project } from "../../storage/knownProjects";
import { readRecordFile } from "../../storage/readRecordFile";
import type { Fields } from "../../storage/shapes";
import { isInside } from "../paths/chatPaths";

/**
 * Stores what the user has allowed to all chats of a project. The agents in these chats don't ask for it again.
 *
 * This is stored in the data folder and not in the project, so that a stranger's project can't bring its own
 * permissions.
 */
export interface ProjectGrants {
  load(project: Project): Promise<ProjectPermissions>;
  grant(project: Project, kind: "bash" | "directory", value: string): Promise<void>;
  remove(project: Project, kind: "bash" | "directory", value: string): Promise<void>;
  onChange(listener: (project: Project) => void): void;
}

interface Stored {
  allowedCommands?: string[];
  allowedDirectories?: string[];
}

const STORED: Fields = { "*": { "allowedCommands?": ["string"], "allowedDirectories?": ["string"] } };

const LIST = { bash: "allowedCommands", directory: "allowedDirectories" } as const;

export function openProjectGrants(dataDir: string, reportDamage: (what: string) => void): ProjectGrants {
  const path = join(dataDir, "project-permissions.json");
  const reading = readRecordFile(path, reportDamage, STORED) as Promise<Record<string, Stored>>;
  let projects: Record<string, Stored> = {};
  const listeners: ((project: Project) => void)[] = [];
  const save = createSaver(path, () => JSON.stringify(projects, null, 2));

  async function change(
    project: Project,
    kind: "bash" | "directory",
    edit: (values: string[]) => string[],
  ): Promise<void> {
    projects = await reading;
    const stored = projects[project.id] ?? {};
    projects[project.id] = { ...stored, [LIST[kind]]: edit(stored[LIST[kind]] ?? []) };
    await save();
    for (const listener of listeners) listener(project);
  }

  return {
    load: async ({ id, folder: own }) => {
      const stored = (await reading)[id] ?? {};
      const { allowedCommands = [], allowedDirectories = [] } = stored;
      return {
        allowedCommands,
        allowedDirectories: [own, ...allowedDirectories.filter((folder) => folder !== own)],
        // These two can't be allowed for a whole project.
        fileEditingAllowed: false,
        screenshotAllowed: false,
      };
    },
    grant: (project, kind, value) => {
      // When the user allows a folder, the allowed folders inside it are taken off the list. If they stayed on it, they
      // would still be allowed after the user has removed the outer folder.
      const stays = (other: string) => kind === "bash" || !isInside(fromHome(other), fromHome(value));
      return change(project, kind, (values) =>
        values.includes(value) ? values : [...values.filter(stays), value],
      );
    },
    remove: (project, kind, value) =>
      change(project, kind, (values) => values.filter((other) => other !== value)),
    onChange: (listener) => void listeners.push(listener),
  };
}
