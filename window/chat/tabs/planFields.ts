import type { PlanSeed } from "../../../contract";
import type { Tab } from "./types";

/** The fields that mark a tab as an issue's plan. */
export const planFieldsOf = (
  seed: PlanSeed | null | undefined,
): Pick<Tab, "kind" | "planUrl" | "planIssueNumber"> =>
  seed ? { kind: seed.kind, planUrl: seed.planUrl, planIssueNumber: seed.planIssueNumber } : {};

export const withoutPlanFields = ({ kind: _, planUrl: __, planIssueNumber: ___, ...tab }: Tab): Tab => tab;
