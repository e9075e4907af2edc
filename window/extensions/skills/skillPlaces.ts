/*
 * Maps the scope of a skill to a category, a translated word and a folder, and tells whether a
 * skill can be installed into the current project.
 */
import type { SkillInstallScope, SkillScope } from "../../../contract";
import { useCurrentProjectPath, useIsStudioMode } from "../../core";
import { i18n } from "../../i18n";

export const scopeCategory = (scope: SkillScope) =>
  scope.startsWith("project-") ? "project" : scope.startsWith("user-") ? "user" : "bundled";

/**
 * Bundled skills get the word for user skills.
 */
export const scopeWord = (scope: SkillScope): string =>
  i18n.t(
    scopeCategory(scope) === "project"
      ? "settings:skills.preview.scope.project"
      : "settings:skills.preview.scope.user",
  );

export function useSkillInstallPaths() {
  const project = useCurrentProjectPath();
  const isStudio = useIsStudioMode();
  const canInstallToProject = Boolean(project) && !isStudio;
  return {
    isStudio,
    canInstallToProject,
    // Without a usable project, any choice becomes the user scope.
    resolveInstallScope: (chosen: SkillInstallScope): SkillInstallScope =>
      canInstallToProject ? chosen : "user-vantre",
    folderOf: (scope: SkillScope) =>
      scope === "user-vantre" ? window.hostAPI.userSkillsDir : `${project}/.vantre/skills`,
  };
}
