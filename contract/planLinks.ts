import type { PlanSeed } from "./browser";

/** The address of a plan's published page. Its folder is named after the plan, often with its issue's number. */
const PLAN_PAGE = /^https:\/\/[a-z\d-]+\.github\.io\/[a-z\d-]+-plans\/plans\/([\w-]+)\/?$/i;

/** Returns null if the plan belongs to no issue. */
export function issueNumberFromPlanSlug(slug: string): number | null {
  const number = Number(slug.match(/^issue-(\d+)/i)?.[1]);
  return Number.isSafeInteger(number) && number > 0 ? number : null;
}

/** Returns the data that marks a tab as a plan's, or null if the address isn't that of a plan. */
export function planSeedOf(address: string): PlanSeed | null {
  const page = address.trim().replace(/[?#].*$/s, "");
  const slug = page.match(PLAN_PAGE)?.[1];
  if (!slug) return null;
  return {
    kind: "plan",
    planUrl: page.endsWith("/") ? page : `${page}/`,
    planIssueNumber: issueNumberFromPlanSlug(slug),
  };
}

/** The same for a plan's file in the project. */
export const planSeedOfFile = (path: string): PlanSeed | null =>
  /[/\\]\.vantre[/\\]artifacts[/\\]plans[/\\].+\.md$/i.test(path)
    ? { kind: "plan", planUrl: path, planIssueNumber: null }
    : null;
