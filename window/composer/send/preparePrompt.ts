import { argumentsIn, type FileAttachment } from "../../../contract";
import {
  expandSlashCommand,
  findInvokedSlashCommand,
  isBuiltinCommand,
  isMcpPromptCommand,
} from "../../chat";
import type { InlineSkillActivation } from "../../context";
import { LogCategory, logger } from "../../core";
import { expandPrompt, type InvokedCommand } from "../../engine";
import { toAttachmentPayload } from "../attachments/toAttachmentPayload";
import { expandMcpPrompt } from "./expandMcpPrompt";
import { fitContext } from "./fitContext";
import type { Submission } from "./submission";

export interface PreparedPrompt {
  /** the text for the model */
  text: string;
  /** the text that the chat stores as the user's message */
  userText: string;
  fileAttachments: FileAttachment[];
  /** the skills that the message calls */
  activations?: InlineSkillActivation[];
  /** the message starts with a command or calls a skill */
  isInstruction: boolean;
}

/** Builds the text that the model reads. Throws a `SendRefusal` if a part of it isn't available. */
export async function preparePrompt(submission: Submission): Promise<PreparedPrompt> {
  const { chatId, input, projectPath } = submission;
  const command = await findCommand(submission);
  const expanded = await expandPrompt(chatId, projectPath ?? undefined, input.text, command);
  const { context, files } = await fitContext(submission, expanded.text.length);
  const text = expanded.text + context;
  return {
    text,
    userText: expanded.activations ? input.text + context : text,
    fileAttachments: await Promise.all([...input.attachments, ...files].map(toAttachmentPayload)),
    activations: expanded.activations,
    isInstruction: Boolean(command || expanded.activations),
  };
}

/** Finds the command at the start of the message, with its instructions. */
async function findCommand({ input: { text }, commands }: Submission): Promise<InvokedCommand | undefined> {
  const command = findInvokedSlashCommand(text, commands);
  if (!command || isBuiltinCommand(command) || command.type === "skill") return undefined;
  const isMcpPrompt = isMcpPromptCommand(command);
  const content = isMcpPrompt
    ? await expandMcpPrompt(command.name, argumentsIn(text.slice(1).trimStart().slice(command.name.length)))
    : expandSlashCommand(text, commands);
  if (!content) return undefined;
  logger.info(
    LogCategory.RENDERER,
    `[ChatInput] Expanded ${isMcpPrompt ? "MCP prompt" : "slash"} command: {} -> {} chars`,
    text,
    content.length,
  );
  return { name: command.name, content };
}
