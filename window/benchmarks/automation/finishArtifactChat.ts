import {
  type AssistantMessageData,
  type CaseChat,
  experimentFolder,
  isModelsFailure,
  PROMPT_FAILED,
  sumReplies,
} from "../../../contract";
import { chatStore } from "../../chat";
import { getHostErrorMessage, withSlashes } from "../../core";
import { editedFilePath, fileStateStore } from "../../edits";
import { executeMainPrompt } from "../../engine";
import { BenchmarkClient } from "../BenchmarkClient";
import { waitUntil } from "../chatSteps";
import { ArtifactBatchWriter } from "./ArtifactBatchWriter";
import { EXERCISE_SYSTEM_PROMPT } from "./exercisePrompt";
import { log } from "./log";

const MOST_CONTINUES = 3;
const MERGE_MS = 20_000;

/** The exercise of each chat that works on one. Only edits in the folder `codes` are accepted. */
export const artifactChatInfo = new Map<
  string,
  { runUid: string; language: string; problemSlug: string; codes?: string }
>();
/** For each chat, how many "continue" prompts have produced no edit. */
export const continueAttempts = new Map<string, number>();

const artifactWriter = new ArtifactBatchWriter(BenchmarkClient.writeArtifact);

const messagesOf = (chatId: string) => chatStore.getState().getBranchMessages(chatId);
const lastReply = (chatId: string) => messagesOf(chatId).findLast(({ isUser }) => !isUser);
const dataOfLastReply = (chatId: string) =>
  lastReply(chatId)?.messageData as AssistantMessageData | undefined;

const lastAssistantHasFileEdits = (chatId: string): boolean =>
  dataOfLastReply(chatId)?.responseContent?.some(
    (item) => item.type === "file_edit" && item.content.editContent?.trim(),
  ) ?? false;

export async function runPrompt({ chatId, projectPath }: CaseChat, userText: string): Promise<void> {
  // Throws for a stopped chat, so that no further "continue" prompt costs money.
  const assertWanted = (isStopped = false) => {
    if (isStopped || !artifactChatInfo.has(chatId)) throw new Error("The chat was stopped.");
  };
  assertWanted();
  const thrown = await executeMainPrompt({
    sessionId: chatId,
    userText,
    images: [],
    useAutoFileSelect: false,
    currentPath: projectPath,
    systemPrompt: EXERCISE_SYSTEM_PROMPT,
  }).then(() => undefined, getHostErrorMessage);
  const { stopReason, errorMessage } = dataOfLastReply(chatId) ?? {};
  assertWanted(stopReason === "user_stop");
  // If the provider refuses, the exercise ends with an error. A failed test would blame the model.
  const failure =
    thrown ?? (stopReason === "error" ? errorMessage || "The model's request failed." : undefined);
  if (failure && !isModelsFailure(failure)) throw new Error(PROMPT_FAILED + failure);
}

/**
 * Accepts only edits inside the exercise's folder, because nobody reviews them and the chat is in the user's project.
 */
async function acceptEdits({ chatId, projectPath }: CaseChat, messageId: string): Promise<void> {
  const { getDiffStateByMessage, applyFileAction } = fileStateStore.getState();
  const diffs = () => getDiffStateByMessage(chatId, messageId)?.fileDiffs ?? [];
  await waitUntil(
    () => diffs().every(({ status }) => status !== "streaming" && status !== "merging"),
    MERGE_MS,
    20,
  );
  const codes = artifactChatInfo.get(chatId)?.codes;
  for (const { diffId } of diffs().filter(({ status }) => status === "done")) {
    const path = withSlashes(editedFilePath(projectPath, diffId)).replace(/\/(\.\/)+/g, "/");
    if (codes && path.startsWith(codes) && !path.split("/").includes(".."))
      await applyFileAction({ type: "accept", filename: diffId.filepath }, diffId).catch((error) =>
        log("warn", "Failed to accept the edit of {}: {}", path, error),
      );
    else log("warn", "Left the edit of {} alone: it lies outside the exercise", path);
  }
}

/** Asks the model to continue until it has edited something, accepts the edits, and records the chat's cost. */
export async function finishArtifactChat(chat: CaseChat, isFollowup: boolean): Promise<void> {
  const { chatId, projectPath } = chat;
  const where = isFollowup ? " in follow-up" : "";
  while (!lastAssistantHasFileEdits(chatId)) {
    const sent = continueAttempts.get(chatId) ?? 0;
    if (sent >= MOST_CONTINUES) {
      log("warn", `Max continue attempts reached ({}) without file edits${where}`, MOST_CONTINUES);
      break;
    }
    log(
      "info",
      `No file edits found${where}, sending continue prompt (attempt {}/{})`,
      sent + 1,
      MOST_CONTINUES,
    );
    continueAttempts.set(chatId, sent + 1);
    await runPrompt(chat, "continue");
  }
  const reply = lastReply(chatId);
  if (reply && lastAssistantHasFileEdits(chatId)) {
    continueAttempts.delete(chatId);
    await acceptEdits(chat, reply.id);
  }
  await window.hostAPI
    .chatFlushMessages(projectPath, chatId)
    ?.catch((error) => log("warn", `Failed to flush messages before reading${where}: {}`, error));
  const info = artifactChatInfo.get(chatId);
  if (!info) return;
  const path = `${experimentFolder(info.language, info.problemSlug)}/log/chat_metrics.json`;
  artifactWriter.write(info.runUid, path, JSON.stringify(sumReplies(messagesOf(chatId))));
}
