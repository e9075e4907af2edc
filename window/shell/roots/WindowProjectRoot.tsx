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
      // Also one that was named at the start is to be found again once it's left.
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
