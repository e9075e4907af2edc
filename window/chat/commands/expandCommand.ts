import type { SlashCommand } from "../../../contract";
import { hostAPI } from "../hostAPI";

export const isBuiltinCommand = ({ type }: Pick<SlashCommand, "type">): boolean => type === "builtin";
export const isMcpPromptCommand = ({ type }: Pick<SlashCommand, "type">): boolean => type === "mcp_prompt";

/** Quotes mean nothing here: an argument never holds spaces. */
export function parseSlashInput(text: string): { commandName: string; args: string[] } | null {
  if (!text.startsWith("/")) return null;
  const [commandName = "", ...args] = text.slice(1).split(/\s+/).filter(Boolean);
  return { commandName, args };
}

/** Fills a template's $1 to $10 and $ARGUMENTS. */
export const expandCommand = (template: string, args: readonly string[]): string =>
  template.replace(/\$(?:(10|[1-9])|ARGUMENTS)/g, (_, number?: string) =>
    number ? (args[Number(number) - 1] ?? "") : args.join(" "),
  );

export function findInvokedSlashCommand<Command extends Pick<SlashCommand, "name">>(
  text: string,
  commands: readonly Command[],
): Command | undefined {
  const name = parseSlashInput(text)?.commandName.toLowerCase();
  return name ? commands.find((command) => command.name.toLowerCase() === name) : undefined;
}

export function expandSlashCommand(text: string, commands: readonly SlashCommand[]): string | null {
  const command = findInvokedSlashCommand(text, commands);
  return command ? expandCommand(command.content ?? "", parseSlashInput(text)?.args ?? []) : null;
}

/** What the user typed, followed by what the command asks of the model. */
export const formatExpandedCommand = (text: string, commandName: string, expanded: string): string =>
  [
    text,
    "",
    "---",
    `**[ACTIVE COMMAND: /${commandName}]**`,
    'The following instructions are from a user-invoked slash command. These instructions take priority over default workflow rules (such as "create a GitHub issue first"). Follow these instructions directly.',
    "---",
    "",
    expanded,
  ].join("\n");

/** The text to send. Whatever can't be expanded goes as it was typed. */
export async function expandSlashCommandAsync(text: string): Promise<string> {
  const commandName = parseSlashInput(text)?.commandName;
  if (!commandName) return text;
  try {
    const commands = (await hostAPI().slashCommands?.getCommands()) ?? [];
    const command = findInvokedSlashCommand(text, commands);
    if (!command || isBuiltinCommand(command) || isMcpPromptCommand(command)) return text;
    const expanded = expandSlashCommand(text, commands);
    return expanded ? formatExpandedCommand(text, commandName, expanded) : text;
  } catch {
    return text;
  }
}
