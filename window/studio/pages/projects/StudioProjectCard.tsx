/*
 * Draws one project as a card with its name, a line about it, its counts and the time of its last
 * update. The project comes from the parent, while chats and routines come from the stores, and
 * the card itself asks for its chats to be loaded. It keeps no state: pinning sends a patch, and
 * the card changes when the project that it's given does.
 */
import { useEffect } from "react";
import type { StudioProject } from "../../../../contract";
import { isSameProjectPath } from "../../../chat";
import { useTranslation } from "../../../i18n";
import { ChatIcon, FolderIcon, IconButton, PinIcon } from "../../../kit";
import { useRoutinesStore } from "../../../routines";
import { formatStudioWhen } from "../../parts/formatStudioWhen";
import { StudioProjectActionsMenu } from "../../parts/StudioProjectActionsMenu";
import { shownChatTitle } from "../../parts/shownChatTitle";
import { patchProject } from "../../store/projectChanges";
import { useStudioProjectsStore } from "../../store/studioProjectsStore";
import { useProjectChatRows } from "../../store/useProjectChatRows";
import page from "../pages.module.css";
import styles from "./projects.module.css";

/**
 * The qualifier is the part of the path that tells projects of one name apart, and is absent where
 * none is needed. The line about the project is its description, or else the title of its first
 * chat, or else a note that there are none.
 */
export function StudioProjectCard({ project, qualifier }: { project: StudioProject; qualifier?: string }) {
  const { t } = useTranslation();
  // The folder's name is shown only where it differs from the project's, since it would otherwise
  // repeat the heading.
  const { path, name, folderName, description, pinned, updatedAt } = project;
  // Actions are taken from the current state without subscribing, so other changes in that store
  // don't render the card again on their account.
  const { loadChats, openProjectPage } = useStudioProjectsStore.getState();
  const chats = useProjectChatRows(path);
  // Counting inside the selector is fine, because a number is compared by value: the card renders
  // again only when the count changes, not at each change of the routines.
  const routineCount = useRoutinesStore(
    ({ routines }) => routines.filter(({ target_project }) => isSameProjectPath(target_project, path)).length,
  );
  // Until the chats have arrived, the card may count none and show the note for a project without
  // chats.
  useEffect(() => void loadChats(path), [loadChats, path]);
  return (
    <article className={styles.card} data-testid="studio-project-card">
      <div className={page.row}>
        <button
          type="button"
          className={`${styles.open} ${page.grow}`}
          title={path}
          onClick={() => openProjectPage(path)}
        >
          {name} {qualifier && <span className={page.note}>{qualifier}</span>}
        </button>
        <span className={styles.actions}>
          <IconButton
            icon={PinIcon}
            iconSize={14}
            className={styles.pin}
            label={t(pinned ? "common:studio.projects.unpin" : "common:studio.projects.pin")}
            aria-pressed={pinned}
            onClick={() => void patchProject(path, { pinned: !pinned })}
          />
          <StudioProjectActionsMenu project={project} surface="card" />
        </span>
      </div>
      <p className={styles.about}>
        {!description && chats[0] && <ChatIcon size={12} />}{" "}
        {description || (chats[0] ? shownChatTitle(chats[0].title) : t("common:studio.projects.noChats"))}
      </p>
      <div className={`${styles.facts} ${page.note}`}>
        <span>{t("common:studio.projects.chatCount", { count: chats.length })}</span>
        {routineCount > 0 && <span>{t("common:studio.projects.routineCount", { count: routineCount })}</span>}
        <span className={page.grow}>
          {folderName !== name && <FolderIcon size={11} />} {folderName !== name && folderName}
        </span>
        <span>{formatStudioWhen(updatedAt)}</span>
      </div>
    </article>
  );
}
