import { useEffect } from "react";
import { hasUsableProvider } from "../../catalogue";
import {
  getProjectStoreState,
  useApiKeyValidationStatus,
  useAuthStore,
  useCrossWindowSync,
  useCurrentProjectPath,
  useProviders,
} from "../../core";
import { subscribeLocalEngineState } from "../../models";
import { TransientErrorToasts } from "../../notices";
import { WindowSettings } from "../../settings";
import { ProjectLanding } from "../../studio";
import { AppCloseUnsavedModal } from "../dialogs/AppCloseUnsavedModal";
import { SwitchProjectConfirmModal } from "../dialogs/SwitchProjectConfirmModal";
import { VantreDocsModal } from "../docs/VantreDocsModal";
import { FolderPickerHost } from "../folderPicker/FolderPickerHost";
import { AppLayout } from "../layout/AppLayout";
import { useProjectSwitch } from "./projectSwitch";
import { useFileAssociation } from "./useFileAssociation";
import { useFileDrop } from "./useFileDrop";
import { useHostEvent } from "./useHostEvent";
import { useHostMenu } from "./useHostMenu";

/** What the main window shows, and what floats above all of it. */
export function AppRoot() {
  useCrossWindowSync();
  useEffect(() => subscribeLocalEngineState(), []);
  useHostMenu();
  useFileAssociation();
  useFileDrop();
  useHostEvent("project-opened", (event) => {
    if (event.type === "switch-project") useProjectSwitch.getState().request();
    else if (event.folderPath) getProjectStoreState()?.setCurrentPath(event.folderPath);
  });
  const projectPath = useCurrentProjectPath();

  return (
    <>
      {projectPath ? <AppLayout projectPath={projectPath} /> : <Landing />}
      <WindowSettings />
      <SwitchProjectConfirmModal />
      <AppCloseUnsavedModal />
      <FolderPickerHost />
      <TransientErrorToasts />
      <VantreDocsModal />
    </>
  );
}

function Landing() {
  const hasBilling = useAuthStore((state) => state.hasBilling);
  const hasLeft = useProjectSwitch((state) => state.hasLeft);
  return (
    <ProjectLanding
      hasValidKeys={hasUsableProvider(useProviders(), useApiKeyValidationStatus(), hasBilling)}
      autoResume={!hasLeft}
    />
  );
}
