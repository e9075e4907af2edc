import { useEffect, useState } from "react";
import { TabProvider } from "../../chat";
import { ProjectProvider, useAuthStore } from "../../core";
import { findWindowProject } from "./findWindowProject";

/** The hidden page in which a routine runs. It has a project and tabs, but renders nothing. */
export function ExecutorRoot() {
  const [found, setFound] = useState<{ projectPath: string | null }>();

  useEffect(() => {
    const { checkAuth, loadProviders } = useAuthStore.getState();
    void Promise.all([findWindowProject(), Promise.allSettled([checkAuth(), loadProviders()])]).then(
      ([projectPath]) => setFound({ projectPath }),
    );
  }, []);

  // Effects of child components run first, so the tabs are available by now.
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
