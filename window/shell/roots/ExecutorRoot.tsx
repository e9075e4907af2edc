import { useEffect, useState } from "react";
import { TabProvider } from "../../chat";
import { ProjectProvider, useAuthStore } from "../../core";
import { findWindowProject } from "./findWindowProject";

/** The page in which a routine runs. It has a project and tabs, and draws nothing. */
export function ExecutorRoot() {
  const [found, setFound] = useState<{ projectPath: string | null }>();

  useEffect(() => {
    const { checkAuth, loadProviders } = useAuthStore.getState();
    void Promise.all([findWindowProject(), Promise.allSettled([checkAuth(), loadProviders()])]).then(
      ([projectPath]) => setFound({ projectPath }),
    );
  }, []);

  // The effects of the providers below come first, so their tabs can be reached by now.
  useEffect(() => {
    if (found) window.routinesAPI.signalExecutorReady();
  }, [found]);

  return (
    found && (
      <ProjectProvider projectPath={found.projectPath}>
        {found.projectPath && <TabProvider currentPath={found.projectPath} />}
      </ProjectProvider>
    )
  );
}
