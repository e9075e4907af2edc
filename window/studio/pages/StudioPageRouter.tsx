import { useStudioPage } from "../store/studioProjectsStore";
import { StudioDispatchPage } from "../views";
import styles from "./pages.module.css";
import { StudioProjectPage } from "./project/StudioProjectPage";
import { StudioProjectsPage } from "./projects/StudioProjectsPage";

/** The page that covers the panes. Without a project to show, that is the list of them. */
export function StudioPageRouter({ currentPath }: { currentPath: string | null }) {
  const page = useStudioPage();
  return (
    <div className={styles.page}>
      {page === "project" && currentPath ? (
        // Nothing that was read or typed for one project stays for the next.
        <StudioProjectPage key={currentPath} path={currentPath} />
      ) : page === "dispatch" ? (
        <StudioDispatchPage />
      ) : (
        <StudioProjectsPage />
      )}
    </div>
  );
}
