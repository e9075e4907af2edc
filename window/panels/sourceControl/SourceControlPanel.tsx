/*
 * Lays out the source control view: the repository switcher and refresh button on top, then the
 * commit box, the working changes and the commit graph. The parts take no props, and the panel
 * itself reads just the error and the active root from the store. When the repository can't be
 * read, the error replaces everything below the header.
 */
import { useEffect } from "react";
import { useTranslation } from "../../i18n";
import { IconButton, PanelHeader, RefreshIcon } from "../../kit";
import { WorkingChangesList } from "./changes/WorkingChangesList";
import { BranchSwitcher } from "./controls/BranchSwitcher";
import { CommitBox } from "./controls/CommitBox";
import { RepoSwitcher } from "./controls/RepoSwitcher";
import { CommitGraph } from "./graph/CommitGraph";
import { refresh, refreshRepositories, refreshWorkingChanges } from "./loads";
import { ReadError } from "./pieces";
import styles from "./SourceControlPanel.module.css";
import { useSourceControlStore } from "./store";

export function SourceControlPanel() {
  const { t } = useTranslation();
  const repoError = useSourceControlStore((state) => state.repoError);
  // A repository chosen within the project takes precedence over the project's own path. The value
  // serves as the key of the body below.
  const root = useSourceControlStore((state) => state.activeRepoPath ?? state.projectPath);
  // Opening the panel rereads the working changes once, if a repository is already loaded.
  // `getState` reads it without subscribing, so a repository that loads later doesn't trigger
  // this; `follow` starts that first read itself.
  useEffect(() => {
    if (useSourceControlStore.getState().repo) void refreshWorkingChanges();
  }, []);
  return (
    <section className={styles.panel} aria-label={t("common:sourceControl.title")}>
      <PanelHeader>
        <h2>{t("common:sourceControl.title")}</h2>
        <RepoSwitcher />
        <IconButton
          icon={RefreshIcon}
          iconSize={14}
          label={t("common:sourceControl.refresh")}
          onClick={() => void Promise.all([refresh(), refreshRepositories()])}
        />
      </PanelHeader>
      {repoError ? (
        <ReadError error={repoError} />
      ) : (
        // The key closes open questions when the repository changes. A yes would otherwise discard files of the new
        // one.
        <div key={root} className={styles.body}>
          <CommitBox />
          <WorkingChangesList />
          <div className={styles.history}>
            <PanelHeader>
              <h3>{t("common:sourceControl.graph")}</h3>
              <BranchSwitcher />
            </PanelHeader>
            <CommitGraph />
          </div>
        </div>
      )}
    </section>
  );
}
