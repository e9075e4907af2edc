import type { SlashCommand } from "../../../contract";

export const isBuiltinCommand = ({ type }: Pick<SlashCommand, "type">): boolean => type === "builtin";
export const isMcpPromptCommand = ({ type }: Pick<SlashCommand, "type">): boolean => type === "mcp_prompt";

const wordsOf = (text: string): string[] => text.split(/\s+/).filter(Boolean);

/**
 * Splits `/name one two` into the command's name and its arguments. Quotes have no special meaning. A known command's
 * name may contain spaces, since it can begin with the name of an MCP server.
 */
export function parseSlashInput(
  text: string,
  known?: Pick<SlashCommand, "name">,
): { commandName: string; args: string[] } | null {
  if (!text.startsWith("/")) return null;
  const typed = text.slice(1).trimStart();
  const commandName = known ? typed.slice(0, known.name.length) : (wordsOf(typed)[0] ?? "");
  return { commandName, args: wordsOf(typed.slice(commandName.length)) };
}

/** Replaces $1 to $10 and $ARGUMENTS in a template. */
export const expandCommand = (template: string, args: readonly string[]): string =>
  template.replace(/\$(?:(10|[1-9])|ARGUMENTS)/g, (_, number?: string) =>
    number ? (args[Number(number) - 1] ?? "") : args.join(" "),
  );

/** Finds the command with the longest name at the text's beginning. Of equal names, the first one is used. */
export function findInvokedSlashCommand<Command extends Pick<SlashCommand, "name">>(
  text: string,
  commands: readonly Command[],
): Command | undefined {
  if (!text.startsWith("/")) return undefined;
  const typed = text.slice(1).trimStart().toLowerCase();
  return commands
    .filter(({ name }) => typed.startsWith(name.toLowerCase()) && /^(\s|$)/.test(typed.slice(name.length)))
    .reduce<Command | undefined>(
      (longest, one) => (longest && longest.name.length >= one.name.length ? longest : one),
      undefined,
    );
}

export function expandSlashCommand(text: string, commands: readonly SlashCommand[]): string | null {
  const command = findInvokedSlashCommand(text, commands);
  return command ? expandCommand(command.content ?? "", parseSlashInput(text, command)?.args ?? []) : null;
}

const INSTRUCTIONS = "**[ACTIVE COMMAND: /";

/** Removes a command's instructions from a message, so that only the user's text is left. */
export function withoutInstructions(text: string): string {
  const at = text.startsWith("/") ? text.indexOf(`\n\n---\n${INSTRUCTIONS}`) : -1;
  return at < 0 ? text : text.slice(0, at);
}

/** The user's text, followed by the command's instructions for the model. */
export const formatExpandedCommand = (text: string, commandName: string, expanded: string): string =>
  [
    text,
    "",
    "---",
    `${INSTRUCTIONS}${commandName}]**`,
    'The following instructions are from a user-invoked slash command. These instructions take priority over default workflow rules (such as "create a GitHub issue first"). Follow these instructions directly.',
    "---",
    "",
    expanded,
  ].join("\n");
