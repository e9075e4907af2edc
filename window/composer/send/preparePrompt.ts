import type { FileAttachment } from "../../../contract";
import {
  expandSlashCommand,
  findInvokedSlashCommand,
  formatExpandedCommand,
  isBuiltinCommand,
  isMcpPromptCommand,
  parseSlashInput,
} from "../../chat";
import type { InlineSkillActivation } from "../../context";
import { LogCategory, logger } from "../../core";
import { ingestionContextFor } from "../attachments/attachmentList";
import { moveLargeTextToAttachment } from "../attachments/moveLargeTextToAttachment";
import { toAttachmentPayload } from "../attachments/toAttachmentPayload";
import { buildContextBlocks } from "./contextBlocks";
import { expandMcpPrompt } from "./expandMcpPrompt";
import { stageInlineSkills } from "./stageInlineSkills";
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
  const { chatId, input } = submission;
  const command = await expandCommandOf(submission);
  // A command takes the name that the message begins with, also where a skill is called the same.
  const skills = await stageInlineSkills(chatId, input.text, command ? 1 : 0);
  const message = skills?.finalPrompt ?? input.text;
  const prepared =
    (command ? formatExpandedCommand(message, command.name, command.content) : message) +
    buildContextBlocks(submission);

  const context = ingestionContextFor(chatId);
  const { text, attachment } = context?.media
    ? await moveLargeTextToAttachment(prepared, context)
    : { text: prepared, attachment: undefined };
  return {
    text,
    userText: skills ? input.text : text,
    fileAttachments: [...input.attachments, ...(attachment ? [attachment] : [])].map(toAttachmentPayload),
    activations: skills?.activations,
  };
}

/** The instructions of the command that the message begins with. */
async function expandCommandOf({
  input: { text },
  commands,
}: Submission): Promise<{ name: string; content: string } | undefined> {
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
