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

/** A command that a message begins with, and its instructions. */
export interface InvokedCommand {
  name: string;
  content: string;
}

/** The message as the model reads it, with the instructions of the command and the skills that it names. */
export async function expandPrompt(
  chatId: string,
  project: string | undefined,
  text: string,
  command?: InvokedCommand,
): Promise<{ text: string; activations?: InlineSkillActivation[] }> {
  // The name at the beginning belongs to the command, even if a skill has the same one.
  const skills = await stageSkills(chatId, project, text, command ? 1 : 0);
  const message = skills?.finalPrompt ?? text;
  return {
    text: command ? formatExpandedCommand(message, command.name, command.content) : message,
    activations: skills?.activations,
  };
}

type PromptOfTurn = Pick<UserTurnRequest, "userText" | "llmTextOverride" | "inlineSkillActivations">;

/**
 * Expands the user's texts that don't come from a composer: the first message of a new chat, a routine's prompt, an
 * edited message. What can't be expanded goes as it was written.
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

/** A built-in command does nothing here, and an MCP server's prompt needs the user at hand. */
async function findCommand(text: string, project: string | undefined): Promise<InvokedCommand | undefined> {
  if (!text.startsWith("/")) return undefined;
  await readSlashCommands();
  const command = findInvokedSlashCommand(text, commandsByRank(null, await skillsOf(project)));
  if (!command || command.type === "skill" || isBuiltinCommand(command) || isMcpPromptCommand(command))
    return undefined;
  const content = expandSlashCommand(text, [command]);
  return content ? { name: command.name, content } : undefined;
}
