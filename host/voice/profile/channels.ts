/*
 * Answers what a window asks about the user's profile: reading facts, setting or clearing a work
 * style, or forgetting everything. Reads return the profile's answer directly, while changes go
 * through `outcomeOf`, so that a failed write reaches the window as a result with `ok: false`. A
 * project path from a window is looked up by `projectAt` before it selects a scope.
 */
import { FORGOTTEN_AT } from "../../../contract";
import type { RequestHandlers } from "../../channels";
import type { Project } from "../../storage/knownProjects";
import type { VoiceServices } from "../services";
import { isAxisValue } from "./openProfile";

const outcomeOf = (work: Promise<unknown>) =>
  work.then(
    () => ({ ok: true }),
    (error: Error) => ({ ok: false, error: error.message }),
  );

export function profileChannels({
  profile,
  settings,
  known,
  windows,
}: Pick<VoiceServices, "profile" | "settings" | "known" | "windows">) {
  function projectAt(path: unknown): Project | undefined {
    // An empty or missing path stands for the general facts, so falsy values pass this check. An
    // object, for example, throws.
    if (path && typeof path !== "string") throw new Error("The project must be a path.");
    return path ? known.at(path as string) : undefined;
  }

  async function forgetAll() {
    // Counted first, since `forget` empties the list. With 12 facts, the answer has `attempted` 12
    // and `deleted` 12, or `deleted` 0 if the profile or the setting couldn't be written.
    const attempted = profile.all().length;
    windows.broadcast("profile:forgotten");
    const outcome = await outcomeOf(Promise.all([profile.forget(), settings.set(FORGOTTEN_AT, Date.now())]));
    return { ...outcome, attempted, deleted: outcome.ok ? attempted : 0 };
  }

  const requests = {
    "profile:getCardInputs": () => profile.best(),
    "profile:clear": forgetAll,
    "profile:deleteDatabase": forgetAll,
    "profile:forgetAllFacts": forgetAll,
    "profile:clearOnboardingFacts": () => outcomeOf(profile.remove(({ source }) => source === "onboarding")),
    "profile:getFactsByKey": (_page, key) => profile.byKey(key),
    "profile:getWorkStyle": (_page, query) =>
      profile.workStyle(projectAt(query?.projectRoot), query?.scopedOnly),
    "profile:setWorkStyleAxis": (_page, { axis, value, projectRoot }) =>
      isAxisValue(axis, value)
        ? outcomeOf(
            profile.put({
              key: `work_style.${axis}`,
              value,
              userConfirmed: true,
              source: "settings",
              projectRoot: projectAt(projectRoot)?.id,
            }),
          )
        : { ok: false, error: `"${value}" is no value of ${axis}` },
    "profile:clearWorkStyleScope": (_page, { axis, projectRoot }) =>
      outcomeOf(
        profile.remove(
          (fact) => fact.key === `work_style.${axis}` && fact.projectRoot === projectAt(projectRoot)?.id,
        ),
      ),
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: {} };
}
