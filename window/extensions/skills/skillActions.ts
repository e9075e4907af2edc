/*
 * Sends the user's changes to skills to the host and brings the store up to date afterwards. The
 * actions differ in how they report failure: those built on `changed` throw, installing returns
 * the refusal, and the others pass the error to `warnOf`. `useSkillContent` reads the content of
 * one skill through a map of promises in the store, which its callers share.
 */
import { useEffect, useState } from "react";
import type {
  ExternalSkillSource,
  FailedSkill,
  Skill,
  SkillContent,
  SkillInstallAnswer,
  SkillInstallScope,
  SkillRefusal,
  SkillScope,
  SkillSource,
} from "../../../contract";
import { i18n, localizeHostText } from "../../i18n";
import { fetchSkills, toSkillErrorText, useSkillsStore, warnOf } from "./skillsStore";

const api = () => window.hostAPI.skills;

/** Throws if the host refuses. Otherwise it returns once the store contains the change. */
async function changed<Answer extends object>(request: Promise<Answer | SkillRefusal>): Promise<Answer> {
  const answer = await request;
  // A refusal arrives as a normal answer, so it must be turned into an exception here. The store
  // isn't fetched again in that case.
  if ("error" in answer) throw new Error(answer.error);
  await fetchSkills();
  return answer;
}

export const forkBundledSkill = (name: string) => changed(api().forkToUser(name));
export const uninstallSkillByName = (name: string, scope: SkillScope) =>
  changed(api().uninstall(name, scope));
export const uninstallFailedSkill = ({ filePath, scope }: FailedSkill) =>
  changed(api().uninstallFailed(filePath, scope));
export const restoreUninstalledSkill = (trashId: string) => changed(api().restoreUninstalled(trashId));
/**
 * Unlike the actions above, this one and `toggleSkill` don't fetch the skills again, and a
 * rejected call doesn't reach the caller.
 */
export const purgeUninstalledSkill = (trashId: string) =>
  api().purgeTrash(trashId).catch(warnOf("purgeUninstalledSkill"));
export const toggleSkill = ({ name, scope }: Skill, enabled: boolean) =>
  api().toggle(name, scope, enabled).catch(warnOf("toggleSkill"));

/** Shows the change at once, and undoes it if the host refuses. */
export async function setSourceEnabled(source: ExternalSkillSource, isOn: boolean): Promise<void> {
  const before = useSkillsStore.getState().sourceEnabled;
  const sourceEnabled = { ...before, [source]: isOn };
  useSkillsStore.setState({ sourceEnabled });
  try {
    // The host gets the whole map, not just the changed source.
    await api().setSourceEnabled(sourceEnabled);
  } catch (error) {
    warnOf("setSourceEnabled")(error);
    useSkillsStore.setState({ sourceEnabled: before });
  }
}

/** Never throws: errors are returned. */
export async function installFromSource(
  source: SkillSource,
  scope: SkillInstallScope,
  force?: boolean,
): Promise<SkillInstallAnswer> {
  const answer = await api()
    .install(source, scope, { force })
    .catch((error): SkillRefusal => ({ error: toSkillErrorText(error), code: "UNKNOWN" }));
  // Fetches before returning, so a caller that sees `ok` can rely on a finished fetch.
  if ("ok" in answer) await fetchSkills();
  return answer;
}

export function skillInstallErrorMessage(
  { code = "UNKNOWN", error }: SkillRefusal,
  { kind }: SkillSource,
): string {
  if (code === "INVALID_SOURCE") return i18n.t("settings:skills.urlTab.invalidUrlHelp");
  if (code === "MISSING_SKILL_MD" && kind === "local")
    return i18n.t("settings:skills.installErrors.notInFolder");
  // The usual texts for these errors mention GitHub, so other sources show the original error.
  const isElsewhere = kind === "url" && ["NETWORK_ERROR", "REPO_NOT_FOUND"].includes(code);
  // With the code NETWORK_ERROR, a source of kind "url" falls through to the original error below,
  // while other kinds get the translated text for the code.
  if (code !== "UNKNOWN" && !isElsewhere) return i18n.t(`settings:skills.installErrors.${code}`);
  return error
    ? i18n.t("settings:skills.installErrors.UNKNOWN", { error: localizeHostText(error) })
    : i18n.t("settings:skills.installErrors.noReason");
}

/** Undefined while loading, null on failure. Requests for the same skill share one call. */
export function useSkillContent(
  skill: Pick<Skill, "name" | "scope"> | undefined,
): SkillContent | null | undefined {
  const contents = useSkillsStore((state) => state.contents);
  const [loaded, setLoaded] = useState<{ key: string; content: SkillContent | null }>();
  const { name, scope } = skill ?? {};
  // Includes the scope, because skills in different scopes can share a name.
  const key = `${scope} ${name}`;
  useEffect(() => {
    if (!name) return;
    let isCurrent = true;
    const loading =
      contents.get(key) ??
      api()
        .get(name, scope)
        .catch(() => null);
    // Stores the promise before it settles, so a second component asking meanwhile finds it.
    contents.set(key, loading);
    loading.then((content) => {
      // A failure isn't kept, so the next component that needs the skill asks the host again.
      if (!content) contents.delete(key);
      // After a change of skill or an unmount, the late answer still serves the map but no longer
      // this component.
      if (isCurrent) setLoaded({ key, content });
    });
    return () => {
      isCurrent = false;
    };
  }, [key, name, scope, contents]);
  // Right after a change of skill, `loaded` still holds the previous one. Comparing the keys
  // reports loading instead of showing the wrong content.
  return loaded?.key === key ? loaded.content : undefined;
}
