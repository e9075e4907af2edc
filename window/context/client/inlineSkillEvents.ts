import { useChatStore } from "../../chat";

export interface InlineSkillActivation {
  name: string;
  version?: string;
  /** the skill's instructions as the prompt contains them */
  wrappedBlock: string;
}

/** Records the skills in the reply as if the model had called them, so they need no special treatment. */
export async function appendInlineSkillActivationEvents(
  chatId: string,
  assistantMessageId: string,
  activations: readonly InlineSkillActivation[],
): Promise<void> {
  if (activations.length === 0) return;
  const events = activations.map(({ name, version, wrappedBlock }) => ({
    type: "result" as const,
    synthetic: true,
    payload: {
      name: "invoke_skill",
      displayName: "Invoke Skill",
      toolCallId: `skill-${name}-${Date.now()}`,
      args: { name, version },
      result: { output: wrappedBlock },
    },
  }));
  await useChatStore.getState().updateMessageToolEvents(chatId, assistantMessageId, events);
}
