/*
 * Chooses three interface elements for a tour by adding up points for each. The base priorities
 * are raised by rules about the user's work style and the project's technology, and the best ids
 * become an offer with a translated narration.
 */
import type { CompanionProjectContext, TourOffer, WorkStyle, WorkStyleAxis } from "../../../contract";
import { i18n } from "../../i18n";
import { UI_ELEMENT_CATALOGUE } from "./uiTargets";

type Points = Partial<Record<string, number>>;

/**
 * Elements that aren't listed start at 0.
 */
const TOUR_BASE_PRIORITY: Points = {
  "chat-input": 100,
  "model-selector": 90,
  "settings-tab-mcp": 40,
  "settings-tab-models": 35,
  "side-panel-files": 30,
  "new-tab-button": 25,
  "settings-icon": 20,
  "settings-tab-general": 10,
  "send-button": 5,
  "chat-header": 5,
};

function scoreTourTarget(
  id: string,
  style: WorkStyle,
  { stack = [], manifests = [] }: CompanionProjectContext,
) {
  // An axis that isn't known matches no value.
  const is = (axis: WorkStyleAxis, value: string) => style[axis]?.value === value;
  // Rules add up: "django" in the stack meets two of them and lifts the MCP tab from 40 to 65. The
  // chat input (100) and model selector (at least 90) stay in the top three, because only the MCP
  // tab can come near them, with at most 95. The rules thus decide the third place: for a user who
  // explores, the files panel gets 55 and passes an MCP tab at 40.
  const rules: [holds: boolean, points: Points][] = [
    [true, TOUR_BASE_PRIORITY],
    [
      is("decision_style", "decide_fast") || is("risk_appetite", "bold") || is("context_appetite", "just_do"),
      { "settings-tab-mcp": 30, "model-selector": 15, "settings-tab-models": 10 },
    ],
    [
      is("decision_style", "explore") || is("context_appetite", "explain") || is("tempo", "detailed"),
      { "side-panel-files": 25, "settings-icon": 10, "settings-tab-general": 5 },
    ],
    [/python|django|fastapi|flask/i.test(stack.join(" ")), { "settings-tab-mcp": 10 }],
    [/typescript|javascript|node|react|vue|next|nuxt/i.test(stack.join(" ")), { "model-selector": 5 }],
    [
      /fastapi|express|nest|rails|django|flask|fastify|axum/i.test([...stack, ...manifests].join(" ")),
      { "settings-tab-mcp": 15 },
    ],
  ];
  return rules.reduce((sum, [holds, points]) => sum + (holds ? (points[id] ?? 0) : 0), 0);
}

/** The three elements that are most useful to this user in this project. */
function pickTourTargets(style: WorkStyle, context: CompanionProjectContext): TourOffer {
  const score = (id: string) => scoreTourTarget(id, style, context);
  // `toSorted` leaves the shared catalogue as it is and keeps its order for equal scores.
  const best = UI_ELEMENT_CATALOGUE.toSorted((a, b) => score(b.id) - score(a.id)).slice(0, 3);
  return {
    targetIds: best.map(({ id }) => id),
    narration: i18n.t("common:companion.guide.tour", {
      names: best.map(({ id }) => i18n.t(`common:companion.targets.${id}`)).join(", "),
    }),
  };
}

/**
 * If the work style can't be read, an empty one is used, and only the base priorities and project
 * rules count.
 */
export const buildCompanionTourOffer = async (context: CompanionProjectContext): Promise<TourOffer> =>
  pickTourTargets(
    await window.profileAPI.getWorkStyle({ projectRoot: context.projectRoot }).catch(() => ({})),
    context,
  );
