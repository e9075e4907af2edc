import type { PermissionInfo, PermissionResponse, ProjectPermissions } from "../../../contract";
import type { ChatGrant } from "../../chats/chats";
import { fromHome } from "../../disk/fromHome";
import { grantsFor, isCommandGranted } from "../commands/commandGrants";
import type { Surroundings } from "../commands/leadsOut";
import { isInside } from "../paths/chatPaths";

/** What the user has allowed so far. An agent can do these things without asking the user again. */
export interface Grants {
  /** what all chats of the project may do */
  project: ProjectPermissions;
  /** the first words of the commands that the chat may run, such as `git log` */
  commands: string[];
  /** everything else that the user allowed for the rest of the chat, such as whole command lines */
  chat: ChatGrant[];
}

/**
 * The place where an agent may edit files if the user allows this edit for the rest of the chat. It's the whole
 * project, or only the edited file if that lies outside the project.
 */
const editedPlace = ({ isExternal, filepath }: Extract<PermissionInfo, { type: "file_editing" }>): string =>
  isExternal ? filepath : "project";

export async function isGranted(
  info: PermissionInfo,
  { project, commands, chat }: Grants,
  surroundings: Surroundings,
): Promise<boolean> {
  const has = (kind: string, value: unknown) =>
    chat.some((grant) => grant.kind === kind && grant.value === value);
  switch (info.type) {
    case "bash": {
      if (info.dangerous) return false;
      const lines = chat.flatMap(({ kind, value }) => (kind === "line" ? String(value) : []));
      const starts = [...project.allowedCommands, ...commands];
      return isCommandGranted(info.fullCommand, { starts, lines }, surroundings);
    }
    case "file_editing":
      return !info.startsPrograms && has("file_editing", editedPlace(info));
    case "directory":
      return chat.some(
        ({ kind, value }) => kind === "directory" && isInside(info.directory, fromHome(String(value))),
      );
    case "read_only":
      return has("tool", info.toolName);
    case "screenshot":
      return project.screenshotAllowed;
    case "browser_script":
      // A "siteActs" grant lets the agent click and run scripts on a site's pages. A "site" grant only lets it read
      // them.
      return (
        info.site !== undefined &&
        (has("siteActs", info.site) || (info.acts !== true && has("site", info.site)))
      );
    default:
      return false;
  }
}

export function grantsOf(
  info: PermissionInfo,
  { saveToChat, commandScope }: PermissionResponse,
): ChatGrant[] {
  if (!saveToChat) return [];
  switch (info.type) {
    case "bash": {
      if (info.dangerous) return [];
      const { starts, lines } = grantsFor(info.fullCommand, info.programs, commandScope);
      return [
        ...starts.map((value) => ({ kind: "bash", value })),
        ...lines.map((value) => ({ kind: "line", value })),
      ];
    }
    case "file_editing":
      return info.startsPrograms ? [] : [{ kind: "file_editing", value: editedPlace(info) }];
    case "directory":
      return [{ kind: "directory", value: info.directory }];
    case "read_only":
      return [{ kind: "tool", value: info.toolName }];
    case "browser_script":
      return info.site ? [{ kind: info.acts ? "siteActs" : "site", value: info.site }] : [];
    default:
      return [];
  }
}
