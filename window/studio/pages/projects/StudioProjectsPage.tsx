/*
 * Shows the studio's projects as a searchable, sortable grid, with the archived ones in a
 * collapsed list below. The projects, their loading status and the flag for the create dialog come
 * from the studio projects store, while the search text and the sort order are local and start
 * afresh on each mount. Mounting the page asks the store to refresh. Each render derives the
 * visible cards from these values, so nothing filtered or sorted is stored. The archived list
 * reads the projects through its own hook and handles unarchiving and deleting itself.
 */
import { useEffect, useRef, useState } from "react";
import { useShallow } from "zustand/react/shallow";
import type { StudioProject } from "../../../../contract";
import { i18n, useTranslation } from "../../../i18n";
import {
  Button,
  ChevronDownIcon,
  CloseIcon,
  EmptyState,
  FolderIcon,
  IconButton,
  PlusIcon,
  SearchBox,
} from "../../../kit";
import { DeleteProjectDialog } from "../../dialogs/DeleteProjectDialog";
import { NewProjectDialog } from "../../dialogs/NewProjectDialog";
import { formatStudioWhen } from "../../parts/formatStudioWhen";
import { StudioMenu } from "../../parts/StudioMenu";
import { patchProject } from "../../store/projectChanges";
import { useStudioProjects, useStudioProjectsStore } from "../../store/studioProjectsStore";
import page from "../pages.module.css";
import { projectNameQualifiers } from "./projectNameQualifiers";
import styles from "./projects.module.css";
import { StudioProjectCard } from "./StudioProjectCard";

/**
 * The keys also serve as the sort menu's entries, in this order, and as the last part of their
 * translation keys, so a new order needs a text too.
 */
const SORTS = {
  updated: (a, b) => b.updatedAt - a.updatedAt,
  // Base sensitivity treats letters that differ only in case or accent as equal, so "api" and
  // "API" tie.
  name: (a, b) => a.name.localeCompare(b.name, i18n.language, { sensitivity: "base" }),
  oldest: (a, b) => a.updatedAt - b.updatedAt,
} satisfies Record<string, (a: StudioProject, b: StudioProject) => number>;
type Sort = keyof typeof SORTS;

/**
 * The flag lives in the store, so the dialog also opens if it's already set when the page mounts.
 * Closing must reset it, or the dialog would stay.
 */
const showCreateDialog = (createRequested: boolean) => useStudioProjectsStore.setState({ createRequested });

export function StudioProjectsPage() {
  const { t } = useTranslation();
  // Selects only these fields, because the store also changes whenever a project's chats do.
  const { projects, status, createRequested, refresh, openProjectPage } = useStudioProjectsStore(
    useShallow(({ projects, status, createRequested, refresh, openProjectPage }) => ({
      projects,
      status,
      createRequested,
      refresh,
      openProjectPage,
    })),
  );
  // Kept exactly as typed, because the field shows it; only the query below is trimmed and
  // lowercased.
  const [search, setSearch] = useState("");
  const [sort, setSort] = useState<Sort>("updated");
  const field = useRef<HTMLInputElement>(null);
  // void makes the effect return nothing, as React would take a returned value for a cleanup
  // function.
  useEffect(() => void refresh(), [refresh]);

  const query = search.trim().toLowerCase();
  // filter makes a new array, so sorting in place leaves the store's list alone. An empty query
  // matches every project. The line break between name and description stops a match from running
  // across both: "app" and "list" aren't found by "applist". Pinned projects come first, as 1 - 0
  // is positive for a pinned b, and the chosen order decides only between equals.
  const visible = projects
    .filter(
      ({ archivedAt, name, description }) =>
        !archivedAt && `${name}\n${description}`.toLowerCase().includes(query),
    )
    .sort((a, b) => Number(b.pinned) - Number(a.pinned) || SORTS[sort](a, b));
  // Uses all projects rather than the visible ones, so a card's qualifier doesn't change while the
  // user types. An archived project with the same name counts too.
  const qualifiers = projectNameQualifiers(projects);
  // The clear button disappears with the text, so the focus moves to the field instead of getting
  // lost.
  const clearSearch = () => {
    setSearch("");
    field.current?.focus();
  };
  const newProject = (
    <Button variant="primary" onClick={() => showCreateDialog(true)}>
      <PlusIcon size={14} /> {t("common:studio.projects.newProject")}
    </Button>
  );

  // Cards come first in the choice below, so projects already in the store stay visible during a
  // refresh or after a failed one. Loading and failure show only without cards, and they go before
  // the search message, since a missing match means little until the list has loaded.
  return (
    <div className={page.column} data-testid="studio-projects-page">
      <div className={styles.head}>
        <h1>{t("common:studio.projects.title")}</h1>
        <span className={`${page.note} ${page.grow}`} aria-live="polite">
          {search && t("common:studio.projects.matchCount", { count: visible.length })}
        </span>
        <SearchBox
          className={styles.search}
          ref={field}
          label={t("common:studio.projects.searchPlaceholder")}
          value={search}
          onChange={(event) => setSearch(event.target.value)}
        >
          {search && (
            <IconButton
              icon={CloseIcon}
              iconSize={12}
              label={t("common:studio.projects.clearSearch")}
              onClick={clearSearch}
            />
          )}
        </SearchBox>
        <StudioMenu
          label={t("common:studio.projects.sortBy")}
          items={(Object.keys(SORTS) as Sort[]).map((key) => ({
            id: `sort-${key}`,
            label: t(`common:studio.projects.sort.${key}`),
            selected: key === sort,
            onSelect: () => setSort(key),
          }))}
        >
          {(trigger) => (
            <Button variant="quiet" {...trigger}>
              {t("common:studio.projects.sortBy")} <strong>{t(`common:studio.projects.sort.${sort}`)}</strong>
              <ChevronDownIcon size={13} />
            </Button>
          )}
        </StudioMenu>
        {newProject}
      </div>
      {visible.length > 0 ? (
        <div className={styles.grid}>
          {visible.map((project) => (
            <StudioProjectCard
              key={project.path}
              project={project}
              qualifier={qualifiers.get(project.path)}
            />
          ))}
        </div>
      ) : status === "loading" || status === "error" ? (
        <EmptyState
          className={styles.empty}
          detail={t(
            status === "error" ? "common:studio.projects.loadFailed" : "common:studio.projects.loading",
          )}
        />
      ) : search ? (
        <EmptyState className={styles.empty} detail={t("common:studio.projects.noMatches")}>
          <Button onClick={clearSearch}>{t("common:studio.projects.clearSearch")}</Button>
        </EmptyState>
      ) : (
        <EmptyState
          className={styles.empty}
          icon={FolderIcon}
          title={t("common:studio.projects.emptyTitle")}
          detail={t("common:studio.projects.emptyBody")}
        >
          {newProject}
        </EmptyState>
      )}
      <ArchivedProjects />
      {createRequested && (
        <NewProjectDialog onClose={() => showCreateDialog(false)} onCreated={openProjectPage} />
      )}
    </div>
  );
}

function ArchivedProjects() {
  const { t } = useTranslation();
  // Holds the project itself and not its path, so the dialog keeps the one that was clicked even
  // if the list changes order.
  const [deleting, setDeleting] = useState<StudioProject>();
  // The most recently archived comes first. The fallback to 0 only satisfies the type, because the
  // filter has already dropped projects without a date.
  const archived = useStudioProjects()
    .filter(({ archivedAt }) => archivedAt)
    .sort((a, b) => (b.archivedAt ?? 0) - (a.archivedAt ?? 0));
  // Must stay below the hooks, which have to run in the same order on every render.
  if (archived.length === 0) return null;
  return (
    <details className={styles.archived}>
      <summary>{t("common:studio.archive.section", { n: archived.length })}</summary>
      {archived.map((project) => (
        <div key={project.path} className={page.row} title={project.path}>
          <FolderIcon size={14} />
          <span className={page.grow}>{project.name}</span>
          <span className={page.note}>{formatStudioWhen(project.archivedAt ?? project.updatedAt)}</span>
          <Button variant="quiet" onClick={() => void patchProject(project.path, { archivedAt: null })}>
            {t("common:studio.archive.unarchive")}
          </Button>
          <Button variant="quiet" onClick={() => setDeleting(project)}>
            {t("common:studio.delete.action")}
          </Button>
        </div>
      ))}
      {deleting && <DeleteProjectDialog project={deleting} onClose={() => setDeleting(undefined)} />}
    </details>
  );
}
