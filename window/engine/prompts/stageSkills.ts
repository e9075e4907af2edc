import { type AssistantMessageData, isCallableSkill } from "../../../contract";
import {
  argumentsOf,
  buildSkillPlaceholderText,
  chatStore,
  fillSkillArguments,
  findInlineSkillMentions,
  isAssistantMessage,
  stripInlineSkillMentions,
} from "../../chat";
import { type InlineSkillActivation, PromptBuilder } from "../../context";
import { getHostErrorMessage, LogCategory, logger } from "../../core";
import { skillsOf } from "../../extensions";
import { i18n } from "../../i18n";

/** Explains to the user why a message can't be sent. */
export class SendRefusal extends Error {}

interface StagedSkills {
  /** the skills' instructions, followed by the message */
  finalPrompt: string;
  activations: InlineSkillActivation[];
}

/** Loads the skills that a message names after position `from`. Returns null if there are none. */
export async function stageSkills(
  chatId: string,
  project: string | undefined,
  prompt: string,
  from: number,
): Promise<StagedSkills | null> {
  const skills = await skillsOf(project);
  const callable = new Set(skills.filter(isCallableSkill).map(({ name }) => name));
  const mentions = findInlineSkillMentions(prompt, callable).filter(({ start }) => start >= from);
  if (mentions.length === 0) return null;

  const names = [...new Set(mentions.map(({ name }) => name))];
  const activations: InlineSkillActivation[] = [];
  const loaded = collectLoadedSkillNames(chatId);
  for (const name of names) {
    const skill = await loadSkill(name, chatId, project);
    const wrappedBlock = fillSkillArguments(skill.wrappedBlock, argumentsOf(name, prompt, mentions));
    // With other arguments, the skill's instructions differ from those already in the chat, so they are sent again.
    if (wrappedBlock !== skill.wrappedBlock) loaded.delete(name);
    activations.push({ ...skill, wrappedBlock });
  }
  const blocks = activations.filter(({ name }) => !loaded.has(name)).map(({ wrappedBlock }) => wrappedBlock);
  logger.info(
    LogCategory.RENDERER,
    "[skillActivation] Prepared {} inline skill(s); deduped {} already-loaded: {}",
    names.length,
    activations.length - blocks.length,
    names.join(", "),
  );
  const words = stripInlineSkillMentions(prompt, mentions);
  // The name of a single skill at the beginning is removed from the text. Elsewhere it's part of a sentence, and with
  // several skills the names show which words belong to which.
  const isOnlyCalled = names.length === 1 && prompt.slice(0, mentions.at(-1)?.start).trim() === "";
  const body = words && !isOnlyCalled ? prompt.trim() : words || buildSkillPlaceholderText(names);
  return { finalPrompt: [...blocks, body].join("\n\n"), activations };
}

async function loadSkill(
  name: string,
  chatId: string,
  project: string | undefined,
): Promise<InlineSkillActivation> {
  const invoke = window.hostAPI?.skills?.invoke;
  if (!invoke) throw new SendRefusal(i18n.t("chat:skill.unavailable"));
  const answer = await invoke(name, chatId, project).catch((error) => {
    logger.error(LogCategory.RENDERER, "[skillActivation] skills.invoke threw: {}", String(error));
    throw new SendRefusal(i18n.t("chat:skill.invokeFailed", { error: getHostErrorMessage(error) }));
  });
  if ("error" in answer)
    throw new SendRefusal(i18n.t("chat:skill.loadFailed", { name, error: answer.error }));
  if (!answer.skillContent || !answer.wrappedBlock)
    throw new SendRefusal(i18n.t("chat:skill.empty", { name }));
  return { name, version: answer.skillContent.version, wrappedBlock: answer.wrappedBlock };
}

/** The skills whose instructions the next prompt already contains, outside summarised messages. */
function collectLoadedSkillNames(chatId: string): Set<string> {
  const { getMessages, getBranchSelections } = chatStore.getState();
  const sent = PromptBuilder.getEffectiveChatHistoryForTokenCounting(
    getMessages(chatId),
    getBranchSelections(chatId),
  );
  return new Set(
    sent
      .filter(isAssistantMessage)
      .flatMap(({ messageData }) => (messageData as AssistantMessageData).responseContent ?? [])
      .flatMap((segment) => {
        if (segment.type !== "tool_event") return [];
        const { eventType, toolName, payload } = segment.content;
        const name = payload.args?.name;
        const isLoaded = eventType === "result" && toolName === "invoke_skill" && !payload.error;
        return isLoaded && typeof name === "string" ? name : [];
      }),
  );
}
