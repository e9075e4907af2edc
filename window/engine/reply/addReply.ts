import { chatStore, type NewAssistantStub } from "../../chat";
import {
  appendInlineSkillActivationEvents,
  type InlineSkillActivation,
  modelLabelForSession,
} from "../../context";

/** The empty reply that the turn will write, with the skills that its message names. */
export async function addReply(
  chatId: string,
  reply: Omit<NewAssistantStub, "streamJobId" | "modelLabel">,
  skills: InlineSkillActivation[] = [],
): Promise<string> {
  const { id } = await chatStore.getState().addAssistantStub(chatId, {
    ...reply,
    streamJobId: crypto.randomUUID(),
    modelLabel: modelLabelForSession(chatId),
  });
  if (skills.length > 0) await appendInlineSkillActivationEvents(chatId, id, skills);
  return id;
}
