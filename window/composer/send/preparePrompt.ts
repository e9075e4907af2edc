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
  /** for the model */
  text: string;
  /** for the conversation */
  userText: string;
  fileAttachments: FileAttachment[];
  /** of the skills that the message names */
  activations?: InlineSkillActivation[];
  /** the message begins with a command or names a skill */
  isInstruction: boolean;
}

/** Makes of the message what the model reads. Throws a `SendRefusal` when a part of it can't be had. */
export async function preparePrompt(submission: Submission): Promise<PreparedPrompt> {
  const { chatId, input, projectPath } = submission;
  const command = await findCommand(submission);
  const expanded = await expandPrompt(chatId, projectPath ?? undefined, input.text, command);
  const { context, files } = await fitContext(submission, expanded.text.length);
  const text = expanded.text + context;
  return {
    text,
    userText: expanded.activations ? input.text + context : text,
    fileAttachments: [...input.attachments, ...files].map(toAttachmentPayload),
    activations: expanded.activations,
    isInstruction: Boolean(command || expanded.activations),
  };
}

/** The instructions of the command that the message begins with. */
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
