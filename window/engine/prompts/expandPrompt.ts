import {
  chatStore,
  expandSlashCommand,
  findInvokedSlashCommand,
  formatExpandedCommand,
  isBuiltinCommand,
  isMcpPromptCommand,
} from "../../chat";
import type { InlineSkillActivation } from "../../context";
import { LogCategory, logger } from "../../core";
import { commandsByRank, readSlashCommands, skillsOf } from "../../extensions";
import type { UserTurnRequest } from "../orchestration/types";
import { stageSkills } from "./stageSkills";

/** The slash command at the beginning of a message, with its instructions. */
export interface InvokedCommand {
  name: string;
  content: string;
}

/** Adds the instructions of the command and skills that the message names, for the model to read. */
export async function expandPrompt(
  chatId: string,
  project: string | undefined,
  text: string,
  command?: InvokedCommand,
): Promise<{ text: string; activations?: InlineSkillActivation[] }> {
  // The name at the beginning means the command, even if a skill has the same name.
  const skills = await stageSkills(chatId, project, text, command ? 1 : 0);
  const message = skills?.finalPrompt ?? text;
  return {
    text: command ? formatExpandedCommand(message, command.name, command.content) : message,
    activations: skills?.activations,
  };
}

type PromptOfTurn = Pick<UserTurnRequest, "userText" | "llmTextOverride" | "inlineSkillActivations">;

/**
 * Expands a user's text that doesn't come from a composer, such as a new chat's first message, a routine's prompt or
 * an edited message. If that fails, the text is sent as it was written.
 */
export async function readPrompt(
  chatId: string,
  text: string,
  {
    project = chatStore.getState().getSessionProject(chatId) ?? undefined,
    context = "",
  }: { project?: string; context?: string } = {},
): Promise<PromptOfTurn> {
  try {
    const { text: modelText, activations } = await expandPrompt(
      chatId,
      project,
      text,
      await findCommand(text, project),
    );
    if (!activations) return { userText: modelText + context };
    return {
      userText: text + context,
      llmTextOverride: modelText + context,
      inlineSkillActivations: activations,
    };
  } catch (error) {
    logger.warn(LogCategory.CHAT, "A prompt goes as it was written: {}", String(error));
    return { userText: text + context };
  }
}

/** Finds the text's command. Built-in commands and prompts of MCP servers only work in a composer. */
async function findCommand(text: string, project: string | undefined): Promise<InvokedCommand | undefined> {
  if (!text.startsWith("/")) return undefined;
  await readSlashCommands();
  const command = findInvokedSlashCommand(text, commandsByRank(null, await skillsOf(project)));
  if (!command || command.type === "skill" || isBuiltinCommand(command) || isMcpPromptCommand(command))
    return undefined;
  const content = expandSlashCommand(text, [command]);
  return content ? { name: command.name, content } : undefined;
}
