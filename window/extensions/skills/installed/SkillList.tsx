/*
 * Shows the installed skills as rows below a scope filter. The chosen filter selects the skills,
 * `usePortions` limits how many of them are drawn, and the shared `ribbon` object supplies the
 * uninstall action, its error and the list of removals in progress. Clicking the error note clears
 * it.
 */
import { useState } from "react";
import type { Skill } from "../../../../contract";
import { useIsStudioMode } from "../../../core";
import { useTranslation } from "../../../i18n";
import { EmptyState, Note, Row, Stack, useCompactWidth } from "../../../kit";
import { COMPACT_PAGE } from "../../parts/ResponsiveActions";
import { ScopeFilter } from "../../parts/ScopeFilter";
import { usePortions } from "../../parts/usePortions";
import { scopeCategory } from "../skillPlaces";
import { removalKey, type SuccessRibbon } from "../useSuccessRibbon";
import { SkillRow } from "./SkillRow";
import { SkillSources } from "./SkillSources";

const SKILL_SCOPE_FILTERS = {
  all: "settings:mcp.tab.scopeAll",
  project: "settings:skills.preview.scopeBadge.project",
  user: "settings:skills.preview.scopeBadge.user",
} as const;

type Filter = keyof typeof SKILL_SCOPE_FILTERS;

interface SkillListProps {
  skills: Skill[];
  ribbon: SuccessRibbon;
  /**
   * Whether the page is visible; it is passed on to limit the drawing of rows.
   */
  isActive: boolean;
}

export function SkillList({ skills, ribbon, isActive }: SkillListProps) {
  const { t } = useTranslation();
  const isStudio = useIsStudioMode();
  const { ref, isCompact } = useCompactWidth(COMPACT_PAGE);
  const [chosen, setFilter] = useState<Filter>("all");
  const filters: Filter[] = isStudio ? ["all", "user"] : ["all", "project", "user"];
  // Studio mode has no project filter. If "project" was chosen before, the list falls back to
  // "all", but the choice is kept and applies again once the filter is available.
  const filter = filters.includes(chosen) ? chosen : "all";
  // Used for both the rows and the filter counts, so each count is the full number of matches, not
  // the number of rows drawn so far.
  const within = (category: Filter) =>
    skills.filter(({ scope }) => category === "all" || scopeCategory(scope) === category);
  const shown = within(filter);

  // A hidden page renders only the first rows.
  const drawn = usePortions(shown.length, isActive);

  return (
    <Stack ref={ref}>
      <Row id="setting-skills-scope">
        <ScopeFilter
          isCompact={isCompact}
          value={filter}
          onChange={setFilter}
          options={filters.map((id) => ({
            id,
            label: t(SKILL_SCOPE_FILTERS[id]),
            title: t(`settings:skills.scopeFilter.${id}Title`),
            count: within(id).length,
          }))}
        />
        <SkillSources />
      </Row>
      {ribbon.error && <Note onClick={ribbon.clearError}>{ribbon.error}</Note>}
      {shown.slice(0, drawn).map((skill) => {
        // Name and scope together, because skills in different scopes can share a name.
        // `pendingRemovals` is searched for the same key, so both sides have to build it with
        // `removalKey`.
        const key = removalKey(skill.name, skill.scope);
        return (
          <SkillRow
            key={key}
            skill={skill}
            isPendingRemoval={ribbon.pendingRemovals.includes(key)}
            onRequestUninstall={ribbon.uninstall}
          />
        );
      })}
      {shown.length === 0 && <EmptyState detail={t("settings:skills.noSkillsInCategory")} />}
    </Stack>
  );
}
