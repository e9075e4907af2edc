/*
 * Puts the main window together. Its hooks first connect the page to the host, other windows and
 * model providers; then the project path, the onboarding gate and studio mode decide what is
 * shown. Until the gate is done neither the layout nor the start page is mounted, while the
 * onboarding and the overlays are rendered regardless.
 */
import { useEffect } from "react";
import { raise } from "../../bridge";
import { hasUsableProvider } from "../../catalogue";
import {
  openFolderAsProject,
  useApiKeyValidationStatus,
  useAuthStore,
  useCrossWindowSync,
  useCurrentProjectPath,
  useIsStudioMode,
  useProviders,
} from "../../core";
import {
  subscribeLocalEngineState,
  useLocalEngineProviderRegistration,
  useVantreAutoSetup,
} from "../../models";
import { ProjectLanding } from "../../studio";
import { WINDOW_OVERLAYS } from "../features/overlays";
import { AppLayout } from "../layout/AppLayout";
import { purgeAnalyticsStorage } from "../reports/purgeAnalyticsStorage";
import { Onboarding } from "./Onboarding";
import { useProjectSwitch } from "./projectSwitch";
import { useFileAssociation } from "./useFileAssociation";
import { useFileDrop } from "./useFileDrop";
import { useHostEvent } from "./useHostEvent";
import { useHostMenu } from "./useHostMenu";
import { useOnboardingGate } from "./useOnboardingGate";

/** The content of the main window, and the dialogs above it. */
export function AppRoot() {
  useEffect(purgeAnalyticsStorage, []);
  useCrossWindowSync();
  useVantreAutoSetup();
  useLocalEngineProviderRegistration();
  // Returns the result of the subscription to React, which uses it as the cleanup on unmount.
  useEffect(() => subscribeLocalEngineState(), []);
  useHostMenu();
  useFileAssociation();
  useFileDrop();
  useHostEvent("project-opened", (event) => {
    // Goes through request, which may ask the user first. An event of another type without a
    // folder path is ignored.
    if (event.type === "switch-project") useProjectSwitch.getState().request();
    else if (event.folderPath) {
      void openFolderAsProject(event.folderPath);
      window.focus();
    }
  });
  const projectPath = useCurrentProjectPath();
  const gate = useOnboardingGate();
  const isStudio = useIsStudioMode();

  return (
    <>
      {gate.isDone && (projectPath || isStudio ? <AppLayout projectPath={projectPath} /> : <Landing />)}
      <Onboarding {...gate} />
      {Object.entries(WINDOW_OVERLAYS).map(([name, Overlay]) => (
        <Overlay key={name} isOnboardingDone={gate.isDone} />
      ))}
    </>
  );
}

/**
 * A component of its own, so that its store subscriptions exist only while the start page is
 * shown; hooks can't be called conditionally in AppRoot.
 */
function Landing() {
  const hasBilling = useAuthStore((state) => state.hasBilling);
  const hasLeft = useProjectSwitch((state) => state.hasLeft);
  return (
    <ProjectLanding
      hasValidKeys={hasUsableProvider(useProviders(), useApiKeyValidationStatus(), hasBilling)}
      onCreateNew={() => raise("open-workspace-planner")}
      autoResume={!hasLeft}
    />
  );
}
