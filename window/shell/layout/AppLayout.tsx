/*
 * Chooses the layout of the workspace and wraps it, with the cheat sheet and the project's
 * overlays, in one `TabProvider`, so that all of them can reach the same tabs. Without a project,
 * the code mode shows no layout, and no overlays are mounted in either mode.
 */
import { useState } from "react";
import { TabProvider } from "../../chat";
import { useIsStudioMode } from "../../core";
import { PROJECT_OVERLAYS } from "../features/overlays";
import { CheatSheetOverlay } from "../shortcuts/CheatSheetOverlay";
import { useGlobalShortcuts } from "../shortcuts/useGlobalShortcuts";
import { CodeLayout } from "./CodeLayout";
import { StudioLayout } from "./StudioLayout";
import { useOpenProject } from "./useOpenProject";
import { useOrbHandoff } from "./useOrbHandoff";

/** The workspace of an open project. The studio layout is also shown without a project. */
export function AppLayout({ projectPath }: { projectPath: string | null }) {
  const [isCheatSheetVisible, showCheatSheet] = useState(false);
  const isStudio = useIsStudioMode();
  // React needs the same hooks on every render, so these run without a project too and get null as
  // the path.
  useOpenProject(projectPath);
  useGlobalShortcuts(showCheatSheet);
  useOrbHandoff(projectPath);

  return (
    <TabProvider currentPath={projectPath}>
      {isStudio ? (
        <StudioLayout projectPath={projectPath} />
      ) : (
        projectPath && <CodeLayout projectPath={projectPath} />
      )}
      {isCheatSheetVisible && <CheatSheetOverlay onRequestClose={() => showCheatSheet(false)} />}
      {projectPath &&
        Object.entries(PROJECT_OVERLAYS).map(([name, Overlay]) => (
          <Overlay key={name} projectPath={projectPath} />
        ))}
    </TabProvider>
  );
}
