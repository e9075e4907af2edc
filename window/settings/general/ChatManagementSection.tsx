/*
 * Shows the chat settings: how thinking is displayed, vertical tabs, and when cued messages are
 * sent. The thinking display is one choice on screen but two flags in the store.
 * readThinkingDisplay turns the flags into the selected mode, and choose turns a picked mode back
 * into flags through the thinkingDisplayModes table, which also supplies the options.
 */
import {
  useAutoCollapseOnFinalOutput,
  useCollapseThinkingWhileStreaming,
  useEnableTabVerticalLayout,
  useSendCuedMessagesAfterTurn,
  useSetEnableTabVerticalLayout,
  useSetSendCuedMessagesAfterTurn,
  useSetThinkingCollapseFlags,
} from "../../core";
import { useTranslation } from "../../i18n";
import {
  ResponsiveChoice,
  SettingContainer,
  SettingDescription,
  SettingInfo,
  SettingLabel,
  SettingRow,
  SettingSection,
  SettingTitle,
  SwitchSetting,
  useCompactWidth,
} from "../../kit";
import { readThinkingDisplay, type ThinkingDisplayMode, thinkingDisplayModes } from "./thinkingDisplay";

export function ChatManagementSection() {
  const { t } = useTranslation();
  // The ref sits on the section's container, so the layout of the choice follows that element and
  // not the choice itself, whose own width may change with its layout.
  const { ref, isCompact } = useCompactWidth(560);
  const autoCollapse = useAutoCollapseOnFinalOutput();
  const collapseWhileStreaming = useCollapseThinkingWhileStreaming();
  // Takes both flags in one call, so a mode is stored as a pair and not in two separate steps.
  const setCollapseFlags = useSetThinkingCollapseFlags();
  // Used twice: as the visible label and as the label given to the choice.
  const label = t("settings:chatManagement.thinkingDisplayLabel");

  const choose = (id: ThinkingDisplayMode) => {
    const mode = thinkingDisplayModes.find((each) => each.id === id);
    // The order of the arguments matters: both are booleans, so swapping them would compile and
    // store another mode. An id that isn't in the table changes nothing.
    if (mode) setCollapseFlags(mode.autoCollapse, mode.collapseWhileStreaming);
  };

  return (
    <SettingContainer id="setting-chat-management" ref={ref}>
      <SettingTitle>{t("settings:chatManagement.title")}</SettingTitle>
      <SettingInfo>{t("settings:chatManagement.info")}</SettingInfo>
      <SettingSection>
        <SettingRow>
          <SettingLabel>{label}</SettingLabel>
          <ResponsiveChoice
            isCompact={isCompact}
            label={label}
            value={readThinkingDisplay(autoCollapse, collapseWhileStreaming)}
            onChange={choose}
            testIdPrefix="thinking-mode"
            options={thinkingDisplayModes.map(({ id }) => ({
              id,
              label: t(`settings:chatManagement.thinkingMode.${id}`),
            }))}
          />
        </SettingRow>
        <SettingDescription>{t("settings:chatManagement.thinkingDisplayDescription")}</SettingDescription>
      </SettingSection>
      <SwitchSetting
        label={t("settings:chatManagement.verticalTabsLabel")}
        description={t("settings:chatManagement.verticalTabsDescription")}
        checked={useEnableTabVerticalLayout()}
        onChange={useSetEnableTabVerticalLayout()}
      />
      <SwitchSetting
        label={t("settings:chatManagement.cuedMessagesLabel")}
        description={t("settings:chatManagement.cuedMessagesDescription")}
        checked={useSendCuedMessagesAfterTurn()}
        onChange={useSetSendCuedMessagesAfterTurn()}
        testId="cued-messages-after-turn-toggle"
      />
    </SettingContainer>
  );
}
