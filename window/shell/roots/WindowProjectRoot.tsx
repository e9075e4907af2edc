import { useEffect, useState } from "react";
import { normalizePath, ProjectProvider, rememberRecentProject } from "../../core";
import { MainProvider } from "../../models";
import { AppRoot } from "../app/AppRoot";
import { findWindowProject } from "./findWindowProject";

/** The main window, once it's known which project it shows. */
export function WindowProjectRoot() {
  const [found, setFound] = useState<{ projectPath: string | null }>();

  useEffect(() => {
    void findWindowProject().then((projectPath) => {
      setFound({ projectPath });
      if (!projectPath) return;
      window.hostAPI.saveWindowProject(projectPath).catch(() => {});
      // A project that the start named joins the recent ones, where the user finds it again.
      void rememberRecentProject(normalizePath(projectPath));
    });
  }, []);

  return (
    found && (
      <ProjectProvider projectPath={found.projectPath}>
        <MainProvider>
          <AppRoot />
        </MainProvider>
      </ProjectProvider>
    )
  );
}
