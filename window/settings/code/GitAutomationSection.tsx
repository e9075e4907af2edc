/*
 * Shows the switches for automatic commits, automatic pushes and GitHub issue creation, each bound
 * to its stored setting. Pushing depends on committing: its switch is disabled while commits are
 * off, and switchCommits turns both off together.
 */
import {
  useAutoCommitEnabled,
  useAutoPushEnabled,
  useEnableGitHubIssueCreation,
  useSetAutoCommitEnabled,
  useSetAutoPushEnabled,
  useSetEnableGitHubIssueCreation,
} from "../../core";
import { useTranslation } from "../../i18n";
import { DisabledSection, SettingContainer, SettingTitle, SwitchSetting } from "../../kit";

export function GitAutomationSection() {
  const { t } = useTranslation();
  const [commits, setCommits] = [useAutoCommitEnabled(), useSetAutoCommitEnabled()];
  // The stored value may be true while commits are off, so the switch shows commits && pushes and
  // then reads as off.
  const [pushes, setPushes] = [useAutoPushEnabled(), useSetAutoPushEnabled()];
  const switchCommits = (isOn: boolean) => {
    setCommits(isOn);
    // Without this, turning commits on again would bring pushing back without a new choice.
    // Nothing is written if pushing is already off.
    if (!isOn && pushes) setPushes(false);
  };
  return (
    <SettingContainer id="setting-git-automation">
      <SettingTitle>{t("settings:gitAutomation.title")}</SettingTitle>
      <SwitchSetting
        label={t("settings:gitAutomation.enableAutoCommit")}
        description={t("settings:gitAutomation.autoCommitDescription")}
        checked={commits}
        onChange={switchCommits}
        testId="auto-commit-toggle"
      />
      <DisabledSection disabled={!commits}>
        <SwitchSetting
          label={t("settings:gitAutomation.enableAutoPush")}
          description={t("settings:gitAutomation.autoPushDescription")}
          checked={commits && pushes}
          onChange={setPushes}
          testId="auto-push-toggle"
        />
      </DisabledSection>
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
