import { useEffect, useState } from "react";
import { normalizePath, ProjectProvider, rememberRecentProject } from "../../core";
import { MainProvider } from "../../models";
import { AppRoot } from "../app/AppRoot";
import { findWindowProject } from "./findWindowProject";

/** Renders the main window once its project is known. */
export function WindowProjectRoot() {
  const [found, setFound] = useState<{ projectPath: string | null }>();

  useEffect(() => {
    void findWindowProject().then((projectPath) => {
      setFound({ projectPath });
      if (!projectPath) return;
      window.hostAPI.saveWindowProject(projectPath).catch(() => {});
      // Adds a project from the command line to the recent ones, so that the user finds it again.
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
