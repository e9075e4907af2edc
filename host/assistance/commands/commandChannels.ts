/*
 * Answers the windows' requests about slash commands. Listing them also renews the watch on their
 * folders, so a later change there is broadcast and the pages can ask again. Looking up a single
 * command goes through the same listing, and `/rename` works on the chat directly.
 */
import type { Caller, RequestHandlers } from "../../channels";
import type { OpenChats } from "../../chats/openChats";
import type { Mcp } from "../../mcp/openMcp";
import { promptCommands } from "../../mcp/promptCommands";
import type { KnownProjects } from "../../storage/knownProjects";
import { createPathWatch } from "../../storage/watchPaths";
import type { WindowProjects } from "../../windows/windowProjects";
import type { Windows } from "../../windows/windows";
import { commandFolders } from "./commandFolders";
import { readCommands } from "./readCommands";

export interface CommandServices {
  shippedCommandsDir: string;
  commandsDir: string;
  windows: Windows;
  projects: WindowProjects;
  known: KnownProjects;
  chats: OpenChats;
  mcp: Mcp;
}

/** Slash commands: prompts from files and MCP servers, and the built-in `/docs` and `/rename`. */
export function commandChannels({ windows, projects, known, chats, mcp, ...own }: CommandServices) {
  const watch = createPathWatch(() => windows.broadcast("slashcommands:updated"), { depth: 4 });
  // Which commands a window has depends on its project, so its pages are told when it gets another
  // one.
  projects.onBind((windowId) => {
    for (const page of windows.list())
      if (page.windowId === windowId) windows.send(page, "slashcommands:updated");
  });

  const list = async ({ windowId }: Caller) => {
    // One watch serves all windows, so the list covers the projects of all of them and not just
    // the caller's. `null` stands for the folders that belong to no project.
    const shown = new Set([
      ...windows.list().map((page) => projects.of(page.windowId)?.folder ?? null),
      null,
    ]);
    await watch.set([...shown].flatMap((project) => commandFolders(project, own).map(({ path }) => path)));
    const project = projects.of(windowId);
    // Prompts of MCP servers come last and aren't checked for names already taken. A lookup by
    // name takes the first match, so a file wins over a prompt of the same name.
    return [
      ...(await readCommands(commandFolders(project?.folder ?? null, own))),
      ...promptCommands(mcp.runningOf(project)),
    ];
  };

  const requests = {
    "slashcommand:get-commands": list,
    "slashcommand:reload-commands": list,
    "slashcommand:get-command": async (caller, name) =>
      (await list(caller)).find((command) => command.name.toLowerCase() === name.toLowerCase()) ?? null,
    "slashcommand:get-commands-directory": () => own.commandsDir,
    "slashcommand:execute-builtin": async (caller, { commandName, args, chatId, projectPath }) => {
      if (commandName.toLowerCase() !== "rename")
        return { success: false, message: `"/${commandName}" isn't a built-in command.` };
      // A title of nothing but spaces counts as missing, and the chat keeps its old one.
      const title = args.trim();
      if (!title) return { success: false };
      const project = known.at(projectPath);
      const renamed = await chats.rename(project, chatId, title, caller);
      // A chat without messages isn't stored yet. `expect` remembers the title until the first message is stored.
      if (!renamed) (await chats.of(project)).expect(chatId, title);
      return { success: true };
    },
  } satisfies Partial<RequestHandlers>;
  return requests;
}
