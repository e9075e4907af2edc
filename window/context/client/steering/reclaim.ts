import type { QueuedMessage } from "../../../../contract";
import { DEFAULT_INPUT, promptInputStore } from "../../../chat";
import { queuedDrafts } from "./queuedDrafts";
import type { ComposerDraft } from "./types";
import { withdrawQueuedMessage } from "./withdraw";

/** Puts waiting messages back into the composer, before what the user has begun to write. */
export async function reclaimQueuedIntoComposer(
  chatId: string,
  entries: readonly QueuedMessage[],
): Promise<boolean> {
  const waiting = entries.map(({ queueId, prompt }) => ({
    queueId,
    draft: queuedDrafts.get(queueId)?.draft ?? { ...DEFAULT_INPUT, text: prompt },
  }));
  const answers = await Promise.allSettled(
    waiting.map(({ queueId }) => withdrawQueuedMessage(chatId, queueId)),
  );
  const drafts = waiting.flatMap(({ draft }, index) => {
    const answer = answers[index];
    return answer.status === "fulfilled" && answer.value ? draft : [];
  });
  if (drafts.length === 0) return false;

  const input = promptInputStore.getState();
  const current = input.getInput(chatId);
  const merged = <Field extends Exclude<keyof ComposerDraft, "text">>(field: Field): ComposerDraft[Field] =>
    [...drafts, current].flatMap((draft) => draft[field] as unknown[]) as ComposerDraft[Field];
  const texts = drafts.map(({ text }) => text);
  input.setInput(chatId, {
    text: [...texts, ...(current.text.trim() ? [current.text] : [])].join("\n"),
    images: merged("images"),
    attachments: merged("attachments"),
  });
  input.persistFileMentionContexts(chatId, merged("fileMentionContexts"));
  input.persistMcpResourceMentions(chatId, merged("mcpResourceMentions"));
  input.persistTerminalCaptures(chatId, merged("terminalCaptures"));
  return true;
}
