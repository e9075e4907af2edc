/*
 * Lays out the code settings, with the project description first and left out while there is no
 * project path.
 */
import { useCurrentProjectPath } from "../../core";
import { SettingsPage } from "../../kit";
import { DagOrchestrationSection } from "./DagOrchestrationSection";
import { GitAutomationSection } from "./GitAutomationSection";
import { GraphAugmentationSection } from "./GraphAugmentationSection";
import { ProjectDescriptionSection } from "./ProjectDescriptionSection";

export function CodeSettingsPage() {
  // Also the section's key, so switching projects remounts it and drops text typed for the
  // previous one.
  const projectPath = useCurrentProjectPath();
  return (
    <SettingsPage>
      {projectPath && <ProjectDescriptionSection key={projectPath} projectPath={projectPath} />}
      <GraphAugmentationSection />
      <GitAutomationSection />
      <DagOrchestrationSection />
    </SettingsPage>
  );
}
