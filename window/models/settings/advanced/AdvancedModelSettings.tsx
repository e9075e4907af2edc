/*
 * Shows a collapsible block with the helper model and sub-agent settings. The details element
 * opens and closes by itself, and its toggle event copies that state into React, which then mounts
 * or unmounts the settings.
 */
import { useState } from "react";
import { useTranslation } from "../../../i18n";
import { ChevronRightIcon, SettingContainer, SettingInfo, SettingSection } from "../../../kit";
import styles from "./AdvancedModelSettings.module.css";
import { HelperModelSetting } from "./HelperModelSetting";
import { SubagentConcurrencySetting } from "./SubagentConcurrencySetting";
import { SubagentLimitSetting } from "./SubagentLimitSetting";
import { SubagentModelSelect } from "./SubagentModelSelect";

/**
 * The keys become element ids, and their order here is the order on the page.
 */
const SECTIONS = {
  "setting-helper-model": HelperModelSetting,
  "setting-subagent-model": SubagentModelSelect,
  "setting-subagent-max-concurrent": SubagentConcurrencySetting,
  "setting-subagent-max-turns": SubagentLimitSetting,
};

/** Settings that few users need, closed at first. The settings search finds them all the same, and opens them. */
export function AdvancedModelSettings() {
  const { t } = useTranslation();
  // Closed sections keep their elements and ids but have no content, so the long model selects
  // cost nothing until the block is opened.
  const [isOpen, setOpen] = useState(false);
  return (
    <SettingContainer className={styles.container}>
      <details onToggle={(event) => setOpen(event.currentTarget.open)}>
        <summary className={styles.summary}>
          <ChevronRightIcon size={14} className={styles.chevron} />
          {t("settings:models.advanced.title")}
        </summary>
        <SettingInfo>{t("settings:models.advanced.description")}</SettingInfo>
        {Object.entries(SECTIONS).map(([id, Section]) => (
          <SettingSection key={id} id={id}>
            {isOpen && <Section />}
          </SettingSection>
        ))}
      </details>
    </SettingContainer>
  );
}
