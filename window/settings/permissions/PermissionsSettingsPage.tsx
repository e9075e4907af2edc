/*
 * Puts the permissions page together. The settings that need no project come first, then the
 * grants of the open chat and the permissions of the open project. Without a project, a prompt
 * takes the place of the permissions.
 */
import { useChatStore } from "../../chat";
import { useCurrentProjectPath } from "../../core";
import { useTranslation } from "../../i18n";
import { SettingContainer, SettingsPage } from "../../kit";
import { AutoAnswerSettings } from "./AutoAnswerSettings";
import { ChatGrants } from "./ChatGrants";
import { CloseChainedTabsSetting } from "./CloseChainedTabsSetting";
import { PermissionsManager } from "./PermissionsManager";
import styles from "./PermissionsManager.module.css";

export function PermissionsSettingsPage() {
  const { t } = useTranslation();
  const projectPath = useCurrentProjectPath();
  const chatId = useChatStore((state) => state._activeSessionId);
  // The keys force a remount. A new chat gives `ChatGrants` an empty state, so the former chat's
  // grants don't linger while it loads, and a new project does the same for `PermissionsManager`.
  // A change of chat alone reaches the manager as a prop and keeps its state.
  return (
    <SettingsPage id="setting-permissions">
      <AutoAnswerSettings />
      <CloseChainedTabsSetting />
      {projectPath && chatId && <ChatGrants key={chatId} projectPath={projectPath} chatId={chatId} />}
      {projectPath ? (
        <PermissionsManager key={projectPath} projectPath={projectPath} chatId={chatId} />
      ) : (
        <SettingContainer className={styles.noProject}>
          {t("settings:permissions.openProjectPrompt")}
        </SettingContainer>
      )}
    </SettingsPage>
  );
}
