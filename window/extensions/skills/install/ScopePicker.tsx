/*
 * Lets the user choose between the user and the project scope with two chips. The choice itself is
 * kept by the caller; a click just reports the new scope through `setScope`. In studio mode the
 * project chip is left out, and without a usable project it is disabled and its title changes to
 * another hint.
 */
import type { SkillInstallScope } from "../../../../contract";
import { useTranslation } from "../../../i18n";
import { ChipButton } from "../../../kit";
import { Line } from "../../parts/parts";
import { useSkillInstallPaths } from "../skillPlaces";

export function ScopePicker({
  scope,
  setScope,
}: {
  scope: SkillInstallScope;
  setScope(scope: SkillInstallScope): void;
}) {
  const { t } = useTranslation();
  const { isStudio, canInstallToProject, resolveInstallScope } = useSkillInstallPaths();
  // Taken from the resolved scope, as in the install form, so the pressed chip matches the scope
  // that would be used even where the stored choice differs.
  const isUser = resolveInstallScope(scope) === "user-vantre";
  return (
    <Line role="group" aria-label={t("settings:responsive.scopeLabel")}>
      <ChipButton
        tone="user"
        aria-pressed={isUser}
        title={t(`settings:skills.install.${isStudio ? "studioScopeHint" : "userScopeHint"}`)}
        onClick={() => setScope("user-vantre")}
      >
        {t("settings:skills.preview.scopeBadge.user")}
      </ChipButton>
      {!isStudio && (
        <ChipButton
          tone="project"
          aria-pressed={!isUser}
          disabled={!canInstallToProject}
          title={t(`settings:skills.install.${canInstallToProject ? "projectScopeHint" : "noProjectHint"}`)}
          onClick={() => setScope("project-vantre")}
        >
          {t("settings:skills.preview.scopeBadge.project")}
        </ChipButton>
      )}
    </Line>
  );
}
