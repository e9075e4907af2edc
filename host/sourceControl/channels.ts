/**
 * Source control with the user's own git.
 * - `git/` calls git through `runGit`, which starts the repository's hooks only at the user's request.
 * - `autoCommit.ts` commits the files that a model's reply has changed, if the user wants this.
 */

import type { RequestHandlers } from "../channels";
import { type AutoCommitServices, commitAfterTurns } from "./autoCommit";

/**
 * Handles the requests that Vantre's window makes even if its source control panel is closed. Those of the panel are in
 * `gitChannels.ts`.
 */
export function sourceControlChannels(services: AutoCommitServices) {
  const { settings } = services;
  const autoCommits = commitAfterTurns(services);
  const requests = {
    "project:getGitStatus": async (_caller, project) =>
      (await import("./readGitStatus")).readGitStatus(project),
    "auto-commit:get-enabled": () => settings.preferences().autoCommitEnabled,
    "auto-push:get-enabled": () => settings.preferences().autoPushEnabled,
    // Nothing to do: the window also changes the preferences, which hold both switches.
    "auto-commit:set-enabled": () => {},
    "auto-push:set-enabled": () => {},
  } satisfies Partial<RequestHandlers>;
  return { autoCommits, requests, messages: {} };
}
