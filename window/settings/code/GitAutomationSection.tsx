import { useEnableGitHubIssueCreation, useSetEnableGitHubIssueCreation } from "../../core";
import { useTranslation } from "../../i18n";
import { SettingContainer, SettingTitle, SwitchSetting } from "../../kit";

export function GitAutomationSection() {
  const { t } = useTranslation();
  return (
    <SettingContainer id="setting-git-automation">
      <SettingTitle>{t("settings:gitAutomation.title")}</SettingTitle>
      <SwitchSetting
        label={t("settings:gitAutomation.enableGitHubIssueCreation")}
        description={t("settings:gitAutomation.gitHubIssueCreationDescription")}
        checked={useEnableGitHubIssueCreation()}
        onChange={useSetEnableGitHubIssueCreation()}
        testId="github-issue-creation-toggle"
      />
    </SettingContainer>
  );
}
