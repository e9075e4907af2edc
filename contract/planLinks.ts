import type { PlanSeed } from "./browser";

/** A plan's page among a repository's published plans. Its folder is named after the plan, often its issue. */
const PLAN_PAGE = /^https:\/\/[a-z\d-]+\.github\.io\/[a-z\d-]+-plans\/plans\/([\w-]+)\/?$/i;

/** Null for a plan that belongs to no issue. */
export function issueNumberFromPlanSlug(slug: string): number | null {
  const number = Number(slug.match(/^issue-(\d+)/i)?.[1]);
  return Number.isSafeInteger(number) && number > 0 ? number : null;
}

/** What marks a tab as a plan's, when the address is that of a plan. */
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

/** The same for a plan that lies in the project, by its full path. */
export const planSeedOfFile = (path: string): PlanSeed | null =>
  /[/\\]\.vantre[/\\]artifacts[/\\]plans[/\\].+\.md$/i.test(path)
    ? { kind: "plan", planUrl: path, planIssueNumber: null }
    : null;
