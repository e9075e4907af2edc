/*
 * Lays out the page of one project: its composer and recent chats on one side, and panels for
 * instructions, memory, documents and routines on the other. The path alone identifies the
 * project, and the rest is looked up in the stores, so the page follows their changes. The chat
 * rows do double duty: they fill the list, and their number and the first row's time form the
 * string that makes ContextPanel list its documents again.
 */
import { useState } from "react";
import { isSameProjectPath } from "../../../chat";
import { useTranslation } from "../../../i18n";
import { ChatIcon, ClockIcon, FolderIcon } from "../../../kit";
import { useRoutinesStore } from "../../../routines";
import { formatStudioWhen } from "../../parts/formatStudioWhen";
import { shownChatTitle } from "../../parts/shownChatTitle";
import { newRoutineIn, openChatIn, openRoutine } from "../../store/projectActions";
import { useStudioProjects, useStudioProjectsStore } from "../../store/studioProjectsStore";
import { useProjectChatRows } from "../../store/useProjectChatRows";
import page from "../pages.module.css";
import { ContextPanel } from "./ContextPanel";
import { InstructionsPanel } from "./InstructionsPanel";
import { MemoryPanel } from "./MemoryPanel";
import { ProjectComposer } from "./ProjectComposer";
import { Panel, ShowMore } from "./panelParts";
import styles from "./project.module.css";

/**
 * How many chats are shown at first, and again after "show less".
 */
const RECENT_STEP = 12;
const ROUTINES_STEP = 5;

/**
 * Expects to be mounted anew for another path, since its limit and the state of its panels belong
 * to one project.
 */
export function StudioProjectPage({ path }: { path: string }) {
  const { t } = useTranslation();
  // Compared by isSameProjectPath rather than by ===, like the routines below, so one rule decides
  // everywhere on this page what belongs to the project.
  const project = useStudioProjects().find((known) => isSameProjectPath(known.path, path));
  const chats = useProjectChatRows(path);
  // All hooks have to stay above the return below, because React needs the same hooks in the same
  // order at each render, whether the project is found or not.
  const [limit, setLimit] = useState(RECENT_STEP);
  // The path can be one that the store doesn't list. The panels aren't mounted then, so nothing is
  // read or saved for it.
  if (!project) return <p className={page.column}>{t("common:studio.project.noProject")}</p>;
  return (
    <div className={page.column} data-testid="studio-project-page">
      <nav className={page.row} aria-label={t("common:studio.project.crumb")}>
        <button
          type="button"
          className={page.link}
          onClick={() => useStudioProjectsStore.getState().openPage("projects")}
        >
          {t("common:studio.nav.projects")}
        </button>
        <span aria-hidden="true">›</span>
        <span className={page.grow}>{project.name}</span>
      </nav>
      <div className={`${page.row} ${styles.head}`}>
        <FolderIcon size={22} />
        <h1>{project.name}</h1>
      </div>
      {project.description && <p className={styles.description}>{project.description}</p>}
      <div className={styles.columns}>
        <div>
          <ProjectComposer project={project} isLarge={chats.length === 0} />
          <h2 className={styles.recent}>{t("common:studio.project.recent.label")}</h2>
          {chats.length === 0 && <p className={page.note}>{t("common:studio.project.recent.empty")}</p>}
          {chats.slice(0, limit).map(({ id, title, updatedAt }) => (
            <button
              type="button"
              key={id}
              className={page.row}
              title={title}
              onClick={() => openChatIn(path, id)}
            >
              <ChatIcon size={14} />
              <span className={page.grow}>{shownChatTitle(title)}</span>
              <span className={page.note}>{formatStudioWhen(updatedAt)}</span>
            </button>
          ))}
          <ShowMore count={chats.length} step={RECENT_STEP} limit={limit} setLimit={setLimit} />
        </div>
        <div className={styles.rail}>
          <InstructionsPanel path={path} />
          <MemoryPanel path={path} />
          <ContextPanel path={path} chatsState={`${chats.length} ${chats[0]?.updatedAt}`} />
          <ScheduledPanel path={path} />
        </div>
      </div>
    </div>
  );
}

/**
 * Lists the project's routines, paused ones included. These carry data-paused, which is left
 * undefined for enabled ones so that the attribute is missing and not "false".
 */
function ScheduledPanel({ path }: { path: string }) {
  const { t } = useTranslation();
  // The filter runs outside the selector. Inside, it would return a new array at each call, which
  // a store that compares by identity takes for a change.
  const routines = useRoutinesStore((state) => state.routines).filter(({ target_project }) =>
    isSameProjectPath(target_project, path),
  );
  // Counts separately from the limit of the chats, so expanding one list leaves the other as it
  // is.
  const [limit, setLimit] = useState(ROUTINES_STEP);
  return (
    <Panel
      title={t("common:studio.project.scheduled.label")}
      note={routines.length === 0 && t("common:studio.project.scheduled.empty")}
      add={{ label: t("common:studio.project.scheduled.add"), onClick: () => newRoutineIn(path) }}
    >
      {routines.slice(0, limit).map(({ id, name, enabled }) => (
        <button
          type="button"
          key={id}
          className={page.row}
          title={name}
          data-paused={!enabled || undefined}
          onClick={() => openRoutine(path, id)}
        >
          <ClockIcon size={14} />
          <span className={page.grow}>{name}</span>
        </button>
      ))}
      <ShowMore count={routines.length} step={ROUTINES_STEP} limit={limit} setLimit={setLimit} />
    </Panel>
  );
}
