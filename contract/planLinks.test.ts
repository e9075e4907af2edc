/*
 * Checks which addresses planSeedOf accepts as plan pages, and the issue number it reads from
 * them.
 */
import { expect, it } from "vitest";
import { planSeedOf } from "./planLinks";

it.each([
  ["https://me.github.io/app-plans/plans/issue-12-login", 12],
  ["HTTPS://me.github.io/app-plans/plans/Auth_flow/?v=2#top", null],
  ["https://me.github.io/app-plans/plans/issue-0/", null],
])("%s is a plan's page", (address, planIssueNumber) => {
  expect(planSeedOf(address)).toMatchObject({ kind: "plan", planIssueNumber });
  // The address ends in a slash even if the input had none or had a query after it.
  expect(planSeedOf(address)?.planUrl).toMatch(/[\w-]\/$/);
});

it.each([
  "https://me.github.io/app/plans/issue-12/",
  "https://me.github.io/app-plans/plans/issue-12.md",
  "https://me.github.io/app-plans/plans/issue-12/deeper",
  "https://me.github.io.evil.example/app-plans/plans/x/",
  "http://me.github.io/app-plans/plans/x/",
  "",
])("%j is none", (address) => {
  // Host, scheme, `-plans` suffix and depth must all fit.
  expect(planSeedOf(address)).toBeNull();
});
