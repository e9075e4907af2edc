import {
  useApiKeyValidationStatus,
  useAuthStore,
  useCrossWindowSync,
  useCurrentProjectPath,
  useProviders,
  useStoreHydration,
  useStoreSync,
} from "../../core";
import { TransientErrorToasts } from "../../edits/notices";
import { hasUsableProvider } from "../../models/catalogue";
import { WindowSettings } from "../../settings";
import { ProjectLanding } from "../../studio";
import { FolderPickerHost } from "../folderPicker/FolderPickerHost";
import { AppLayout } from "../layout/AppLayout";

/** What the main window shows, and what floats above all of it. */
export function AppRoot() {
  useStoreHydration();
  useStoreSync();
  useCrossWindowSync();
  const projectPath = useCurrentProjectPath();

  return (
    <>
      {projectPath ? <AppLayout projectPath={projectPath} /> : <Landing />}
      <WindowSettings />
      <FolderPickerHost />
      <TransientErrorToasts />
    </>
  );
}

function Landing() {
  const hasBilling = useAuthStore((state) => state.hasBilling);
  return (
    <ProjectLanding
      hasValidKeys={hasUsableProvider(useProviders(), useApiKeyValidationStatus(), hasBilling)}
    />
  );
}
