/*
 * Assembles the provider messages for one reply in a fixed order: system prompt, history, then the
 * user's turn. The history leaves out the message being answered, since the last part sends it
 * again with selected files, images and attachments. Both parts read the same `AgentContext`, and
 * the last part may be empty.
 */
import type { ContentBlock, ProviderMessage } from "../../../contract";
import { toMediaCapabilities } from "../../catalogue";
import { chatStore } from "../../chat";
import {
  asRequest,
  attachmentToContentBlocks,
  imageDataUrlToBlock,
  openRequestIds,
  PromptBuilder,
} from "../../context";
import { buildAgenticSystemPrompt } from "../prompts/buildAgenticSystemPrompt";
import { selectModel } from "./chatModel";
import type { AgentContext } from "./types";

/** The messages for a new reply: the system prompt, the chat so far, and the text to answer. */
export async function buildCodingMessages(
  context: AgentContext,
  userText: string,
): Promise<ProviderMessage[]> {
  return [
    { role: "system", content: await buildAgenticSystemPrompt(context) },
    ...(await buildHistory(context)),
    ...(await buildUserTurn(context, userText)),
  ];
}

function buildHistory(context: AgentContext): Promise<ProviderMessage[]> {
  const { sessionId, projectPath, assistantMessageId, parentUserMessageId, additionalContext } = context;
  const { getBranchMessages, getBranchSelections } = chatStore.getState();
  const messages = getBranchMessages(sessionId);
  // An automatic continuation sends a generated text instead of a stored message, so nothing would
  // appear twice and the whole branch stays in the history. `openRequestIds` below gets the
  // unfiltered list in both cases.
  const earlier = additionalContext.isAutoContinuation
    ? messages
    : messages.filter(({ id }) => id !== parentUserMessageId);
  // The branch selections say which version of each edited message is shown.
  return PromptBuilder.buildChatHistory(
    earlier,
    getBranchSelections(sessionId),
    projectPath,
    sessionId,
    undefined,
    {
      activeAssistantMessageId: assistantMessageId,
      requestIds: assistantMessageId ? openRequestIds(messages, assistantMessageId) : undefined,
    },
  );
}

async function buildUserTurn(context: AgentContext, userText: string): Promise<ProviderMessage[]> {
  const { sessionId, projectPath, selectedFileContents = "", images = [], fileAttachments = [] } = context;
  const text = selectedFileContents.trim() ? `${selectedFileContents}\n\n${userText}` : userText;
  // This uses the same selection as the coding agent, so attachments are converted for the model
  // that is to read them.
  const mediaCapabilities = toMediaCapabilities(selectModel(context)?.capabilities);
  // `Promise.all` keeps the order of the attachments, and one failed conversion rejects the whole
  // build.
  const files = await Promise.all(
    fileAttachments.map((file) =>
      attachmentToContentBlocks(
        { ...file, media_type: file.fileType || "application/pdf" },
        projectPath,
        sessionId,
        {
          mediaCapabilities,
        },
      ),
    ),
  );
  const media: ContentBlock[] = [...images.filter(Boolean).map(imageDataUrlToBlock), ...files.flat()];
  const hasText = text.trim() !== "";
  const blocks: ContentBlock[] = [...(hasText ? [{ type: "text" as const, text }] : []), ...media];
  // Blank text adds no text block: spaces with one image give a user message that holds just the
  // image. With neither text nor media, no user message is added at all.
  return blocks.length ? [{ role: "user", content: blocks.map(asRequest) }] : [];
}
