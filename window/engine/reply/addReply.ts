import { chatStore, type NewAssistantStub } from "../../chat";
import {
  appendInlineSkillActivationEvents,
  type InlineSkillActivation,
  modelLabelForSession,
  noteRemindersTold,
} from "../../context";

/** The empty reply that the turn will write, with the skills that its message names. */
export async function addReply(
  chatId: string,
  reply: Omit<NewAssistantStub, "streamJobId" | "modelLabel">,
  skills: InlineSkillActivation[] = [],
): Promise<string> {
  // The chat keeps the model it runs on, since the default that it followed can change to one elsewhere.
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
