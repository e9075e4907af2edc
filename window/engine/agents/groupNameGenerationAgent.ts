/*
 * Asks the helper model for a name that fits the given tab titles, then strips think tags from the
 * answer and cleans it. If there are no messages to send, it completes with an empty name and
 * makes no request, so callers must expect "". A missing model gives a failed result instead of a
 * rejection.
 */
import { stripThinkTags } from "../../../contract";
import { cleanGeneratedTitle } from "../../chat";
import { getHelperModel, PromptBuilder } from "../../context";
import { askHelperModel } from "./askHelperModel";
import type { AgentContext, AgentResult } from "./types";

/**
 * Passed to `cleanGeneratedTitle` as the maximum length of the name.
 */
const LONGEST_NAME = 50;

/** Finds a name for a group of tabs from what they have in common. Rejects if the request fails. */
export class GroupNameGenerationAgent {
  readonly name = "GroupNameGenerationAgent";

  async run(
    { tabTitles }: { groupId: string; tabTitles: string[] },
    context: Pick<AgentContext, "sessionId" | "projectPath"> & {
      modelPresets: Pick<AgentContext["modelPresets"], "small">;
    },
  ): Promise<AgentResult<{ name: string }>> {
    const messages = PromptBuilder.buildGroupNameMessages(tabTitles);
    if (!messages) return { status: "completed", data: { name: "" } };
    // Null becomes undefined here, because `small` may be null when no such preset is set.
    const preset = getHelperModel(context.sessionId, context.modelPresets.small ?? undefined);
    if (!preset)
      return { status: "failed", error: "No merge model preset available for group name generation" };
    // Think tags have to go before the cleaning, or the model's reasoning could end up in the
    // name.
    const answer = stripThinkTags(await askHelperModel(preset, messages, context));
    return {
      status: "completed",
      data: { name: cleanGeneratedTitle(answer, { maxLength: LONGEST_NAME, jsonKey: "name" }) },
    };
  }
}
