import { useEffect, useState } from "react";
import { ProjectProvider } from "../../core";
import { AppRoot } from "../app/AppRoot";
import { findWindowProject } from "./findWindowProject";

/** The main window, once it's known which project it shows. */
export function WindowProjectRoot() {
  const [found, setFound] = useState<{ projectPath: string | null }>();

  useEffect(() => {
    void findWindowProject().then((projectPath) => {
      setFound({ projectPath });
      if (projectPath) window.hostAPI.saveWindowProject(projectPath).catch(() => {});
    });
  }, []);

  return (
    found && (
      <ProjectProvider projectPath={found.projectPath}>
        <AppRoot />
      </ProjectProvider>
    )
  );
}
