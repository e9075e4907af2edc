/*
 * Lets the user choose the project, the branch and whether the routine runs in a worktree. Project
 * suggestions come from the recent projects in storage and from the other routines, and a folder
 * dialog can add further ones. The parent owns the form and supplies the branch listing, on which
 * the state of the branch and worktree inputs depends.
 */
import { useEffect, useState } from "react";
import type { ProjectBranches } from "../../../contract";
import { isRecentProject, useCurrentProjectPath, useIsStudioMode } from "../../core";
import { openFolderDialog } from "../../files";
import { useTranslation } from "../../i18n";
import { BranchIcon, Button, FolderIcon, PlusIcon, Row } from "../../kit";
import { InfoLine } from "../parts/parts";
import { useRoutinesStore } from "../stores/routinesStore";
import styles from "./editor.module.css";
import { OptionCard } from "./OptionCard";
import { buildBranchOptions, buildProjectOptions } from "./placeOptions";
import type { FormFieldsProps } from "./routineForm";
import { SearchableSelect } from "./SearchableSelect";

/** The recent projects, then those that other routines work in. */
function useKnownProjects(): string[] {
  const routines = useRoutinesStore((state) => state.routines);
  const [recent, setRecent] = useState<string[]>([]);
  useEffect(() => {
    // The stored value may have any shape, so it is checked before use. If reading fails, the list
    // just stays without recent projects.
    window.storeAPI.get("recentProjects").then(
      (stored) => Array.isArray(stored) && setRecent(stored.filter(isRecentProject).map(({ path }) => path)),
      () => {},
    );
  }, []);
  // Routines without a project add nothing. A path can occur twice here, as a recent project and
  // as a routine's.
  return [...recent, ...routines.flatMap(({ target_project }) => target_project ?? [])];
}

/**
 * The project and branch in which the routine runs. `listing` holds the project's branches; undefined while they load.
 */
export function PlaceFields({
  form,
  change,
  listing,
  keepsWorktree,
}: FormFieldsProps & { listing: ProjectBranches | undefined; keepsWorktree: boolean }) {
  const { t } = useTranslation();
  const currentPath = useCurrentProjectPath();
  const known = useKnownProjects();
  // While the listing loads, this is false, so the inputs aren't disabled before it is known that
  // there are no branches.
  const lacksBranches = listing?.branches.length === 0;
  // With keepsWorktree, the worktree option stays usable even if the listing is empty.
  const lacksWorktree = lacksBranches && !keepsWorktree;
  // The studio shows branches only if one was chosen in the code layout.
  const isStudio = useIsStudioMode();
  // In the studio, a chosen branch or worktree keeps these inputs visible, so that the user can
  // still change them.
  const hasBranches = !isStudio || form.branch !== "" || form.wantsWorktree;
  // A branch belongs to its project, so a new project clears it. Choosing the same project again
  // does nothing and keeps the branch.
  const chooseProject = (project: string) => project !== form.project && change({ project, branch: "" });

  async function addFolder() {
    // Without a chosen folder the form stays as it is.
    const path = await openFolderDialog();
    if (path) chooseProject(path);
  }

  // For a project without branches, the worktree box is shown unchecked, but form.wantsWorktree
  // isn't touched. If the user picks a project with branches afterwards, the earlier choice shows
  // again.
  return (
    <div className={styles.field}>
      <span className={styles.caption}>{t("routines:editor.projectLabel")}</span>
      <Row>
        <SearchableSelect
          ariaLabel={t("routines:editor.projectAria")}
          searchPlaceholder={t("routines:editor.projectSearchPlaceholder")}
          icon={FolderIcon}
          value={form.project}
          options={buildProjectOptions(known, currentPath, form.project)}
          onChange={chooseProject}
        />
        <Button className={styles.tall} title={t("routines:editor.browseFolderTitle")} onClick={addFolder}>
          <PlusIcon size={14} />
          {t("routines:editor.addFolder")}
        </Button>
        {hasBranches && (
          <SearchableSelect
            ariaLabel={t("routines:editor.branchAria")}
            searchPlaceholder={t("routines:editor.branchSearchPlaceholder")}
            emptyText={t("routines:editor.branchEmpty")}
            icon={BranchIcon}
            maxWidth={240}
            // Enabled if a branch is chosen, so that the user can always clear it.
            disabled={lacksBranches && !form.branch}
            value={form.branch}
            options={buildBranchOptions(listing, form.branch)}
            onChange={(branch) => change({ branch })}
          />
        )}
      </Row>
      <InfoLine>{t("routines:editor.projectInfo")}</InfoLine>
      {hasBranches && (
        <Row>
          <OptionCard
            label={t("routines:editor.worktreeOption")}
            title={t(
              lacksWorktree
                ? "routines:editor.worktreeTitleDisabled"
                : "routines:editor.worktreeTitleEnabled",
            )}
            checked={form.wantsWorktree && !lacksWorktree}
            disabled={lacksWorktree}
            onChange={(wantsWorktree) => change({ wantsWorktree })}
          />
        </Row>
      )}
    </div>
  );
}
