/*
 * Builds a greeting from translated pieces, without a model: an opening, numbered tips and a
 * suggested first move. `kindOf` sorts the user's goal into a kind of work, which selects the
 * second tip and the first move. Pieces that don't apply become empty values and are filtered out
 * before joining.
 */
import { companionNameOrDefault, type OnboardingFacts } from "../../../contract";
import { useGlobalStore } from "../../core";
import { i18n } from "../../i18n";

/**
 * The first match wins, so the order matters: "blog post about design" is writing, not design. The
 * words also match inside longer ones.
 */
const KINDS = [
  ["code", /code|app|web|api|cli|library|game|tracker|service|backend|frontend|script/],
  ["writing", /paper|essay|article|novel|book|chapter|blog|post|story|writ/],
  ["research", /research|thesis|study|experiment|analysis|review/],
  ["deck", /deck|pitch|presentation|slide|talk/],
  ["design", /design|mockup|ux|ui|brand|logo|illustration/],
] as const;

function kindOf(outcome: string, specifics: Record<string, string>, stack?: string) {
  const isBlank = !outcome.trim() && Object.keys(specifics).length === 0;
  // Comes before the stack, so "just exploring" stays "exploring" even when a framework is known.
  if (isBlank || /^(just )?explor|not sure|figure out/.test(outcome)) return "exploring";
  return stack || specifics.language
    ? "code"
    : (KINDS.find(([, words]) => words.test(outcome))?.[0] ?? "generic");
}

/** The companion's first message in a new workspace, as markdown. */
export function composeWorkspaceGreeting(facts: OnboardingFacts): string {
  const { outcome, context, specifics, companionName } = facts;
  const stack = specifics.framework ?? specifics.tech_stack ?? specifics.stack;
  const kind = kindOf(outcome?.toLowerCase() ?? "", specifics, stack);
  // Only these three contexts have a remark; other text gives undefined and adds nothing.
  const remark = (["hobby", "work", "school"] as const).find((known) => known === context);
  const opening = [
    i18n.t(outcome ? "common:companion.greeting.openingFor" : "common:companion.greeting.opening", {
      outcome,
    }),
    remark && i18n.t(`common:companion.greeting.context.${remark}`),
  ];
  const tips = [
    `1. ${i18n.t("common:companion.greeting.tipPanel", { name: companionNameOrDefault(companionName) })}`,
  ];
  // The studio layout has no files panel.
  if (useGlobalStore.getState().workspaceMode === "code")
    tips.push(
      `2. ${i18n.t(kind === "code" ? "common:companion.greeting.tipCommands" : "common:companion.greeting.tipFiles")}`,
    );
  // A confirmed tempo outweighs an unconfirmed one, and "terse" drops the tips. Code without a
  // known stack, such as when only the language is given, gets the "code" move.
  return [
    opening.filter(Boolean).join(" "),
    (facts.tempo ?? facts.unconfirmed?.tempo) !== "terse" && tips.join("\n"),
    i18n.t(`common:companion.greeting.firstMove.${kind === "code" && stack ? "stack" : kind}`, { stack }),
  ]
    .filter(Boolean)
    .join("\n\n");
}
