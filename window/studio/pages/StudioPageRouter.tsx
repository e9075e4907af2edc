import { useStudioPage } from "../store/studioProjectsStore";
import { StudioDispatchPage } from "../views";
import styles from "./pages.module.css";
import { StudioProjectPage } from "./project/StudioProjectPage";
import { StudioProjectsPage } from "./projects/StudioProjectsPage";

/**
 * The page that covers the panes. Without an open project, a project's page is replaced by the list of
 * projects.
 */
export function StudioPageRouter({ currentPath }: { currentPath: string | null }) {
  const page = useStudioPage();
  return (
    <div className={styles.page}>
      {page === "project" && currentPath ? (
        // The key resets the page's state when another project is opened.
        <StudioProjectPage key={currentPath} path={currentPath} />
      ) : page === "dispatch" ? (
        <StudioDispatchPage />
      ) : (
        <StudioProjectsPage />
      )}
    </div>
  );
}
