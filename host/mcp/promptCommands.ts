/*
 * Turns the prompts of each server in a project into slash commands named `server/prompt`, hinting
 * required arguments as `<a>` and optional ones as `[b]`; without servers, the list is empty.
 */
import type { SlashCommand } from "../../contract";
import type { ProjectServers } from "./projectServers";

export const promptCommands = (servers: ProjectServers | undefined): SlashCommand[] =>
  (servers?.all() ?? []).flatMap(({ record }) =>
    record.prompts.map(({ name, description, arguments: declared = [] }) => ({
      name: `${record.name}/${name}`,
      type: "mcp_prompt",
      source: "mcp",
      description,
      argumentHint: declared.map(({ name, required }) => (required ? `<${name}>` : `[${name}]`)).join(" "),
      content: "",
    })),
  );
