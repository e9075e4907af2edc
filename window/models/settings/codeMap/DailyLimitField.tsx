/*
 * Shows the stored daily limit in a text field and stores a new one on Enter or when the field
 * loses focus. While the user types, the raw text lives in local state and the settings keep the
 * last committed amount. Committing parses that text: an amount is stored if it differs, empty
 * text brings the stored amount back, and invalid text stays in the field with an error below it.
 */
import { useId, useState } from "react";
import { useCodeMapSettings, useSetCodeMapSettings } from "../../../core";
import { formatDecimal, useTranslation } from "../../../i18n";
import {
  ErrorText,
  Input,
  isCommitEnterKey,
  SettingDescription,
  SettingLabel,
  SettingRow,
  SettingSection,
} from "../../../kit";
import styles from "./CodeMapSettings.module.css";
import { parseDailyLimitInput } from "./parseDailyLimitInput";

const NOTE_ID = "setting-code-map-daily-limit-note";

/** The field for how much the automatic naming of a code map's parts may cost in a day. */
export function DailyLimitField() {
  const { t } = useTranslation();
  const fieldId = useId();
  const { dailyLimitUsd } = useCodeMapSettings();
  const setSettings = useSetCodeMapSettings();
  // Undefined means that nothing is being edited and the stored amount is shown. An empty string
  // is a real edit, so the field can be cleared.
  const [typed, setTyped] = useState<string>();
  const [isInvalid, setInvalid] = useState(false);

  const commit = () => {
    // After Enter has committed, the later blur finds no typed text and stops here.
    if (typed === undefined) return;
    const input = parseDailyLimitInput(typed);
    setInvalid(input.kind === "invalid");
    if (input.kind === "invalid") return;
    if (input.kind === "amount" && input.amount !== dailyLimitUsd)
      setSettings({ dailyLimitUsd: input.amount });
    // Empty text and an unchanged amount get here too, so the field goes back to the formatted
    // stored value.
    setTyped(undefined);
  };

  return (
    <SettingSection id="setting-code-map-daily-limit">
      <SettingRow>
        <SettingLabel>
          <label htmlFor={fieldId}>{t("settings:codeMap.dailyLimit.label")}</label>
        </SettingLabel>
        <Input
          id={fieldId}
          inputMode="decimal"
          aria-describedby={NOTE_ID}
          aria-invalid={isInvalid}
          className={styles.limit}
          value={typed ?? formatUsd(dailyLimitUsd)}
          onChange={(event) => {
            setTyped(event.target.value);
            setInvalid(false);
          }}
          onBlur={commit}
          onKeyDown={(event) => isCommitEnterKey(event) && commit()}
        />
      </SettingRow>
      {isInvalid ? (
        <ErrorText id={NOTE_ID}>{t("settings:codeMap.dailyLimit.invalid")}</ErrorText>
      ) : (
        <SettingDescription id={NOTE_ID}>
          {t(
            dailyLimitUsd > 0 ? "settings:codeMap.dailyLimit.description" : "settings:codeMap.dailyLimit.off",
          )}
        </SettingDescription>
      )}
    </SettingSection>
  );
}

const formatUsd = (amount: number): string => formatDecimal(amount, 2);
