/*
 * Renders the switch for automatic answers and a field for the seconds to wait. Typed digits stay
 * in local state until Enter or a blur hands them to the setter as a number. The draft is then
 * dropped, so the field shows the stored value again, including any adjustment made by the setter.
 */
import { useId, useState } from "react";
import {
  useAutoAnswerQuestionsInTakeTheWheel,
  useAutoAnswerQuestionsTimeoutSeconds,
  useSetAutoAnswerQuestionsInTakeTheWheel,
  useSetAutoAnswerQuestionsTimeoutSeconds,
} from "../../core";
import { useTranslation } from "../../i18n";
import {
  Input,
  SettingContainer,
  SettingDescription,
  SettingLabel,
  SettingRow,
  SettingSection,
  SettingTitle,
  SwitchSetting,
} from "../../kit";
import styles from "./AutoAnswerSettings.module.css";

export function AutoAnswerSettings() {
  const { t } = useTranslation();
  const fieldId = useId();
  const isOn = useAutoAnswerQuestionsInTakeTheWheel();
  const seconds = useAutoAnswerQuestionsTimeoutSeconds();
  const setSeconds = useSetAutoAnswerQuestionsTimeoutSeconds();
  // Undefined means that nothing was typed. An empty string is a draft too, so a cleared field
  // stays empty instead of jumping back to the stored number.
  const [typed, setTyped] = useState<string>();

  const commit = () => {
    // Without a draft nothing is written, as on a mere visit or on the blur after Enter. An empty
    // draft is passed on as 0.
    if (typed !== undefined) setSeconds(Number(typed));
    setTyped(undefined);
  };

  // Dropping all but digits rules out signs and fractions: "-1.5" becomes "15". With the switch
  // off, the field shows the stored seconds even if a draft is left.
  return (
    <SettingContainer id="setting-auto-answer-questions">
      <SettingTitle>{t("settings:autoAnswer.sectionTitle")}</SettingTitle>
      <SwitchSetting
        label={t("settings:autoAnswer.enableLabel")}
        description={t("settings:autoAnswer.enableDescription")}
        checked={isOn}
        onChange={useSetAutoAnswerQuestionsInTakeTheWheel()}
        testId="auto-answer-questions-toggle"
      />
      <SettingSection>
        <SettingRow>
          <SettingLabel>
            <label htmlFor={fieldId}>{t("settings:autoAnswer.timeoutLabel")}</label>
          </SettingLabel>
          <Input
            id={fieldId}
            inputMode="numeric"
            className={styles.seconds}
            data-testid="auto-answer-timeout-input"
            disabled={!isOn}
            value={isOn && typed !== undefined ? typed : seconds}
            onChange={(event) => setTyped(event.target.value.replace(/\D/g, ""))}
            onBlur={commit}
            onKeyDown={(event) => event.key === "Enter" && commit()}
          />
        </SettingRow>
        <SettingDescription>{t("settings:autoAnswer.timeoutDescription")}</SettingDescription>
      </SettingSection>
    </SettingContainer>
  );
}
