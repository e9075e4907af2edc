import type { FileAttachment } from "../../../contract";
import {
  expandSlashCommand,
  findInvokedSlashCommand,
  isBuiltinCommand,
  isMcpPromptCommand,
  parseSlashInput,
} from "../../chat";
import type { InlineSkillActivation } from "../../context";
import { LogCategory, logger } from "../../core";
import { expandPrompt, type InvokedCommand } from "../../engine";
import { ingestionContextFor } from "../attachments/attachmentList";
import { moveLargeTextToAttachment } from "../attachments/moveLargeTextToAttachment";
import { toAttachmentPayload } from "../attachments/toAttachmentPayload";
import { buildContextBlocks } from "./contextBlocks";
import { expandMcpPrompt } from "./expandMcpPrompt";
import type { Submission } from "./submission";

export interface PreparedPrompt {
  /** for the model */
  text: string;
  /** for the conversation */
  userText: string;
  fileAttachments: FileAttachment[];
  /** of the skills that the message names */
  activations?: InlineSkillActivation[];
}

/** Makes of the message what the model reads. Throws a `SendRefusal` when a part of it can't be had. */
export async function preparePrompt(submission: Submission): Promise<PreparedPrompt> {
  const { chatId, input, projectPath } = submission;
  const expanded = await expandPrompt(
    chatId,
    projectPath ?? undefined,
    input.text,
    await findCommand(submission),
  );
  const prepared = expanded.text + buildContextBlocks(submission);

  const context = ingestionContextFor(chatId);
  const { text, attachment } = context?.media
    ? await moveLargeTextToAttachment(prepared, context)
    : { text: prepared, attachment: undefined };
  return {
    text,
    userText: expanded.activations ? input.text : text,
    fileAttachments: [...input.attachments, ...(attachment ? [attachment] : [])].map(toAttachmentPayload),
    activations: expanded.activations,
  };
}

/** The instructions of the command that the message begins with. */
async function findCommand({ input: { text }, commands }: Submission): Promise<InvokedCommand | undefined> {
  const command = findInvokedSlashCommand(text, commands);
  if (!command || isBuiltinCommand(command) || command.type === "skill") return undefined;
  const isMcpPrompt = isMcpPromptCommand(command);
  const content = isMcpPrompt
    ? await expandMcpPrompt(command.name, parseSlashInput(text, command)?.args ?? [])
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
