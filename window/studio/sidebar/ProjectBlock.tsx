/*
 * Draws one project in the sidebar: a head with a folder toggle, the name and the actions, and the
 * chats below it while expanded. Whether it's expanded is kept in the store under the project's
 * path, but the number of revealed chats is local. A click on the name opens the project's page
 * after a short wait, which leaves room for a double click to toggle the block instead.
 */
import { type MouseEvent, useEffect, useRef, useState } from "react";
import type { StudioProject } from "../../../contract";
import { useTranslation } from "../../i18n";
import { ComposeIcon, FolderIcon, FolderOpenIcon, IconButton } from "../../kit";
import { useChatStatus } from "../../workspace";
import { SlidingLabel, StudioStatusDot } from "../parts/marks";
import { StudioProjectActionsMenu } from "../parts/StudioProjectActionsMenu";
import { newChatIn } from "../store/projectActions";
import { useAreTabsCovered, useStudioProjectsStore } from "../store/studioProjectsStore";
import { useOrderedChatRows } from "../store/useProjectChatRows";
import { ChatRow } from "./ChatRow";
import styles from "./sidebar.module.css";

/**
 * With 25 chats, the block shows 10, then 20, then all 25, and its button offers 10 more and then
 * 5.
 */
const ROWS_AT_ONCE = 10;
/** A second click within this time expands or collapses the block instead of opening the project's page. */
const DOUBLE_CLICK_MS = 260;
/**
 * The order is the priority for the collapsed block's single dot, as the search below stops at the
 * first status that any chat has.
 */
const WORST_FIRST = ["error", "attention", "generating", "done"] as const;

export function ProjectBlock({ project, isCurrent }: { project: StudioProject; isCurrent: boolean }) {
  const { t } = useTranslation();
  const { path, name } = project;
  // Read without subscribing, since only the functions are needed and the block shouldn't render
  // on every store change.
  const { setExpanded, openProjectPage } = useStudioProjectsStore.getState();
  const isExpanded = useStudioProjectsStore(({ expanded }) => expanded[path] ?? false);
  const { rows, pins } = useOrderedChatRows(path);
  const [revealed, setRevealed] = useState(ROWS_AT_ONCE);
  const statusOf = useChatStatus(useAreTabsCovered());
  // Only a collapsed block has a dot, as expanded rows show their own. If one chat is done and
  // another has an error, the dot shows the error.
  const status = !isExpanded && WORST_FIRST.find((worst) => rows.some(({ id }) => statusOf(id) === worst));

  const opening = useRef(0);
  // Cancels a waiting click, or the page would still open after the block is gone.
  useEffect(() => () => clearTimeout(opening.current), []);
  // detail is the number of clicks in a row. The first waits 260 ms; a second cancels that wait
  // and sets no new one, leaving the double click to toggle. A key press has a detail of 0, so it
  // waits 0 ms.
  const clickName = ({ detail }: MouseEvent) => {
    clearTimeout(opening.current);
    if (detail < 2)
      opening.current = window.setTimeout(() => openProjectPage(path), detail && DOUBLE_CLICK_MS);
  };
  const toggle = () => setExpanded(path, !isExpanded);

  return (
    <div data-testid="studio-project-block">
      <div className={styles.row} data-strong={isCurrent || undefined}>
        <IconButton
          icon={isExpanded ? FolderOpenIcon : FolderIcon}
          iconSize={14}
          label={t("common:studio.sidebar.toggleProject", { name })}
          aria-expanded={isExpanded}
          onClick={toggle}
        />
        <button type="button" className={styles.name} title={path} onClick={clickName} onDoubleClick={toggle}>
          <SlidingLabel>{name}</SlidingLabel>
          {status && <StudioStatusDot status={status} />}
        </button>
        <span className={styles.actions}>
          <StudioProjectActionsMenu project={project} surface="row" />
          <IconButton
            icon={ComposeIcon}
            iconSize={14}
            label={t("common:studio.actions.newChat")}
            onClick={() => newChatIn(path)}
          />
        </span>
      </div>
      {isExpanded && (
        <div className={styles.chats}>
          {rows.length === 0 && <p className={styles.hint}>{t("common:studio.sidebar.noChatsInProject")}</p>}
          {rows.slice(0, revealed).map(({ id, title }) => (
            <ChatRow key={id} path={path} id={id} title={title} pins={pins} status={statusOf(id)} />
          ))}
          {rows.length > revealed && (
            <button
              type="button"
              className={styles.more}
              onClick={() => setRevealed(revealed + ROWS_AT_ONCE)}
            >
              {t("common:studio.sidebar.showMore", { count: Math.min(rows.length - revealed, ROWS_AT_ONCE) })}
            </button>
          )}
        </div>
      )}
    </div>
  );
}
