/*
 * Asks the helper model for a chat title based on the user's prompt, cleans the answer and
 * proposes it to the project's chat registry. The title is returned even when it isn't proposed,
 * so a completed result doesn't mean that the chat was renamed. Errors are caught and become
 * failed results.
 */
import { stripThinkTags } from "../../../contract";
import { cleanGeneratedTitle, getChatRegistryStore, isDefaultChatTitle } from "../../chat";
import { getHelperModel, PromptBuilder } from "../../context";
import { failureText } from "../stream/readFailure";
import { askHelperModel } from "./askHelperModel";
import type { AgentContext, AgentResult } from "./types";

/**
 * Passed to `cleanGeneratedTitle` as the maximum length of the title.
 */
const LONGEST_TITLE = 100;

/** Names a new chat after its first message, unless the chat already has a name. */
export class TitleGenerationAgent {
  readonly name = "TitleGenerationAgent";

  async run(
    { userPrompt, sessionId, placeholder }: { userPrompt: string; sessionId: string; placeholder?: string },
    context: Pick<AgentContext, "sessionId" | "projectPath">,
  ): Promise<AgentResult<{ title: string }>> {
    const { projectPath } = context;
    try {
      const messages = await PromptBuilder.buildChatTitleMessages({
        currentPath: projectPath,
        sessionId,
        prompt: userPrompt,
        placeholder,
      });
      // With no messages to send, the run ends with an empty title before a model is looked up.
      if (!messages) return { status: "completed", data: { title: "" } };
      const preset = getHelperModel(sessionId);
      if (!preset) return { status: "failed", error: "No model preset available for title generation" };
      const answer = stripThinkTags(await askHelperModel(preset, messages, context));
      const title = cleanGeneratedTitle(answer, { maxLength: LONGEST_TITLE, jsonKey: "title" });
      // The store is read after the answer has arrived, because the check below needs the title of
      // that moment. If the placeholder was "Fix login" and the chat is now called "Fix logout",
      // the answer is dropped. Without a placeholder this check is skipped.
      const { getChat, proposeTitle } = getChatRegistryStore(projectPath).getState();
      // Meanwhile the user may have edited the message, which gave the chat another placeholder.
      const isOutdated = placeholder && getChat(sessionId)?.title !== placeholder;
      // A default title would tell the user nothing, so it isn't proposed either.
      if (!isOutdated && !isDefaultChatTitle(title)) await proposeTitle(sessionId, title);
      return { status: "completed", data: { title } };
    } catch (error) {
      return { status: "failed", error: failureText(error, "Unknown error") };
    }
  }
}
