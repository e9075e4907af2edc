/*
 * Finds out how the window should start, then either reopens the last project or shows a page with
 * two steps: connect a model, and open a folder. While the search or the reopening runs, just the
 * program menu is visible. Choosing a recent project or a folder leads through `open`, which shows
 * a spinner in place of the page. Settings, a new workspace and the studio are left to events, the
 * caller and the mode switch.
 */
import { useEffect, useState } from "react";
import { raise } from "../../bridge";
import {
  openFolderAsProject,
  type RecentProject,
  switchWorkspaceMode,
  usePendingFileAssociationPath,
} from "../../core";
import { openFolderDialog } from "../../files";
import { useTranslation } from "../../i18n";
import { CheckIcon, ComposeIcon, FolderIcon, ProgramMenuButton, Spinner, zIndexLayers } from "../../kit";
import { formatAgeShort, pathFolderName, shortenHomePath } from "../pathTexts";
import { findStart } from "./findStart";
import styles from "./ProjectLanding.module.css";

interface ProjectLandingProps {
  /** some model can be used */
  hasValidKeys: boolean;
  /** creates a workspace from a description; if missing, the page doesn't offer this */
  onCreateNew?: () => void;
  /** opens the last project again instead of asking */
  autoResume?: boolean;
}

/** The start page of a window without a project, where the user connects a model and opens a folder. */
export function ProjectLanding({ hasValidKeys, onCreateNew, autoResume = true }: ProjectLandingProps) {
  const { t } = useTranslation();
  // Undefined until the search has ended without a project being opened. An empty array is
  // different: the page appears, without rows for recent projects.
  const [recents, setRecents] = useState<RecentProject[]>();
  const [isOpening, setIsOpening] = useState(false);
  const waitingFile = usePendingFileAssociationPath();

  // Opening a copied folder for the first time can take a while if it contains many chats.
  const open = async (path: string) => {
    // The spinner replaces the whole page, so no second folder can be chosen meanwhile. It also
    // goes away if opening fails, and the page comes back with the same rows.
    setIsOpening(true);
    await openFolderAsProject(path).finally(() => setIsOpening(false));
  };

  useEffect(() => {
    // Set when the page unmounts or `autoResume` changes, so that a late answer neither opens a
    // project nor changes the state.
    let isOver = false;
    void findStart(autoResume).then(async (start) => {
      // The recent projects are set only after resuming has failed or wasn't wanted, so the
      // choices don't flash up before a project opens. If `openFolderAsProject` gives a falsy
      // result, the user gets the list instead.
      if (isOver || (start.resume && (await openFolderAsProject(start.resume)))) return;
      // Checked a second time, because the page can have gone while the project was being opened.
      if (!isOver) setRecents(start.recents);
    });
    return () => {
      isOver = true;
    };
  }, [autoResume]);

  const openFolder = async () => {
    // Without a chosen path, for example after a cancelled dialog, the page stays unchanged.
    const path = await openFolderDialog();
    if (path) await open(path);
  };

  // The row for a new workspace has `aria-disabled` instead of `disabled`, so it can still be
  // focused and its hint read. Its click handler therefore has to check `hasValidKeys` itself.
  return (
    <div className={styles.landing} style={{ zIndex: zIndexLayers.landingSurface }}>
      <header className={styles.corner}>
        <ProgramMenuButton />
      </header>
      {isOpening && (
        <div className={styles.opening}>
          <Spinner size={20} label={t("common:accessibility.loading")} />
        </div>
      )}
      {recents && !isOpening && (
        <main className={styles.column}>
          <h1 className={styles.title}>{t("common:app.landingTitle")}</h1>
          <p className={styles.tagline}>{t("common:app.landingTagline")}</p>
          {waitingFile && (
            <p role="status" className={styles.waiting}>
              {t("common:app.fileWaits", { name: pathFolderName(waitingFile) })}
            </p>
          )}
          <button
            type="button"
            className={styles.step}
            data-done={hasValidKeys || undefined}
            onClick={() => raise("open-settings", { tab: "llm_providers" })}
          >
            <span className={styles.number}>1</span>
            <span className={styles.stepLabel}>{t("common:app.connectAiModels")}</span>
            {hasValidKeys && <CheckIcon />}
          </button>
          <section className={styles.panel}>
            <h2 className={styles.panelTitle}>
              <span className={styles.number}>2</span>
              {t("common:app.openProjectStep")}
            </h2>
            {onCreateNew && (
              <button
                type="button"
                className={styles.row}
                aria-disabled={!hasValidKeys}
                onClick={() => hasValidKeys && onCreateNew()}
              >
                <span className={styles.dot} />
                <span>{t("common:app.createNewWorkspace")}</span>
                <span className={styles.detail}>
                  {t(`common:app.createNewWorkspace${hasValidKeys ? "Hint" : "NeedsModel"}`)}
                </span>
              </button>
            )}
            {recents.length > 0 && <RecentRows recents={recents} onOpen={(path) => void open(path)} />}
            <button type="button" className={styles.row} onClick={() => void openFolder()}>
              <FolderIcon />
              <span>{t("common:app.openFolderRow")}</span>
            </button>
            <button type="button" className={styles.row} onClick={() => switchWorkspaceMode("studio")}>
              <ComposeIcon />
              <span>{t("settings:workspaceMode.mode.studio")}</span>
              <span className={styles.detail}>{t("common:studio.mode.studioDescription")}</span>
            </button>
          </section>
          <p className={styles.credit}>
            {t("common:app.aProjectBy")} {t("common:app.kestova")}
          </p>
        </main>
      )}
    </div>
  );
}

/**
 * The path serves as the key of a row, so `recents` must not contain the same path twice.
 */
function RecentRows({ recents, onOpen }: { recents: RecentProject[]; onOpen: (path: string) => void }) {
  // `Date.now` is passed as a function and called for the first render only. All ages are thus
  // measured from one moment and don't change when the page renders again.
  const [now] = useState(Date.now);
  return (
    <ul className={styles.recents}>
      {recents.map(({ path, lastOpened }) => (
        <li key={path}>
          <button type="button" className={styles.row} title={path} onClick={() => onOpen(path)}>
            <FolderIcon />
            <span className={styles.name}>{pathFolderName(path)}</span>
            <span className={styles.detail}>{shortenHomePath(path)}</span>
            <span className={styles.age}>{formatAgeShort(lastOpened, now)}</span>
          </button>
        </li>
      ))}
    </ul>
  );
}
