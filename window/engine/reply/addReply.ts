import { chatStore, type NewAssistantStub } from "../../chat";
import {
  appendInlineSkillActivationEvents,
  type InlineSkillActivation,
  modelLabelForSession,
  noteRemindersTold,
} from "../../context";

/** Adds the turn's empty reply, with the skills that the user's message names. */
export async function addReply(
  chatId: string,
  reply: Omit<NewAssistantStub, "streamJobId" | "modelLabel">,
  skills: InlineSkillActivation[] = [],
): Promise<string> {
  // Stores the chat's model, since a chat must keep its model when the default changes.
  const { getChatStateBySession, setSessionModelPresets } = chatStore.getState();
  const model = getChatStateBySession(chatId)?.mainModelPreset;
  if (model) void setSessionModelPresets(chatId, model);
  const { id } = await chatStore.getState().addAssistantStub(chatId, {
    ...reply,
    streamJobId: crypto.randomUUID(),
    modelLabel: modelLabelForSession(chatId),
  });
  noteRemindersTold(chatId, reply.turnToken);
  if (skills.length > 0) await appendInlineSkillActivationEvents(chatId, id, skills);
  return id;
}
