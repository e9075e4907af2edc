/*
 * Asks a model which files a request needs. The instructions are a template filled from the
 * project, the file browser's state and the stored file summaries. `buildFileSelectionMessages`
 * then adds the user's prompt to them and puts the chat history after them. The prompt closes the
 * list once more as a message of its own, so the model reads it last.
 */
import type { ProviderMessage } from "../../../../contract";
import { getPathSeparator, LogCategory, logger } from "../../../core";
import { fileSystemService, toRelativePath, useFileBrowserStore } from "../../../files";
import { toPromptPath } from "../attachments/promptPaths";
import { fillTemplate } from "../fillTemplate";
import { buildChatHistory } from "../history/buildChatHistory";
import type { PromptProject } from "../system/buildSystemPrompt";
import { describeSelectedTables } from "../system/dbTables";
import { describeFileTree } from "../system/projectFiles";
import type { ManualTurn } from "../types";
import { FILE_SELECTION_TEMPLATE } from "./fileSelectionTemplate";

interface FileSummary {
  file_path: string;
  summary: string;
}

/**
 * Summaries are optional: a failed call or a result that isn't a list gives an empty list, so the
 * caller can map over it and the request is still built.
 */
async function getFileSummaries(): Promise<FileSummary[]> {
  try {
    const { summaries } = await fileSystemService.getAllFileSummaries();
    return Array.isArray(summaries) ? summaries : [];
  } catch {
    logger.warn(LogCategory.CHAT, "[PROMPT-CREATION] Unable to fetch file summaries for the current project");
    return [];
  }
}

/**
 * Limits only what is logged, in characters. The returned text keeps its full length.
 */
const LONGEST_LOG = 200_000;

/** Builds the instructions for selecting files, without the user's message. */
export async function buildFileSelectionSystemMessage({
  currentPath,
  appDescription = "",
}: PromptProject): Promise<string> {
  const nameOf = (path: string) => toPromptPath(toRelativePath(path, currentPath ?? "", getPathSeparator()));
  const summaries = await getFileSummaries();
  // `USER_PROMPT` isn't among these values, because this function doesn't know the prompt.
  // `withPrompt` puts it in later.
  const text = fillTemplate(FILE_SELECTION_TEMPLATE, {
    PROJECT_DESCRIPTION: appDescription,
    DB_TABLES: describeSelectedTables(),
    FILE_TREE: describeFileTree(currentPath),
    FILE_SUMMARIES: summaries
      .map(({ file_path, summary }) => `${nameOf(file_path)}: ${summary}`)
      .join("\n\n"),
    PREVIOUSLY_SELECTED_FILES: [...useFileBrowserStore.getState().selectedPaths].join("\n"),
  });
  // A text of 200,001 characters is logged as its first 200,000 and a note that it was cut.
  const shown = text.length > LONGEST_LOG ? `${text.slice(0, LONGEST_LOG)}\n...[truncated]` : text;
  logger.info(LogCategory.RENDERER, `[DEBUG-PROMPT] File selection SYSTEM message:\n${shown}`);
  return text;
}

/** Builds a request that asks which files the answer needs. */
export async function buildFileSelectionMessages(
  turn: Omit<ManualTurn, "images" | "files" | "selectedPaths">,
): Promise<ProviderMessage[]> {
  return buildFullMessageList(await buildFileSelectionSystemMessage(turn), turn);
}

async function buildFullMessageList(
  template: string,
  { prompt = "", chatHistory, branchSelections, currentPath, chatId, mediaCapabilities }: ManualTurn,
): Promise<ProviderMessage[]> {
  // The selections decide which variants of the user's messages the history shows, so they must
  // belong to the same chat as `chatHistory`.
  const history = await buildChatHistory(
    chatHistory,
    branchSelections,
    currentPath,
    chatId,
    mediaCapabilities,
  );
  return [
    { role: "assistant", content: withPrompt(template, prompt) },
    ...history,
    { role: "user", content: prompt },
  ];
}

function withPrompt(template: string, prompt: string): string {
  if (!prompt.trim()) return template;
  // A template without the placeholder gets the prompt appended under a heading, so that it isn't
  // lost.
  return template.includes("{{USER_PROMPT}}")
    ? fillTemplate(template, { USER_PROMPT: prompt })
    : `${template}\n\nUSER_PROMPT:\n${prompt}`;
}
