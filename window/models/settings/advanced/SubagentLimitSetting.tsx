/*
 * Shows a switch that turns the limit on and a number field for its size. The two are stored
 * separately, so switching the limit off only disables the field, and the number is still there
 * when it is switched on again.
 */
import { useId } from "react";
import {
  useSetSubagentMaxTurns,
  useSetSubagentMaxTurnsEnabled,
  useSubagentMaxTurns,
  useSubagentMaxTurnsEnabled,
} from "../../../core";
import { useTranslation } from "../../../i18n";
import { NumberField, SettingDescription, SettingLabel, SettingRow, SwitchSetting } from "../../../kit";
import { TitleWithHint } from "./TitleWithHint";

/** The setting for how many tool calls a sub-agent may make. */
export function SubagentLimitSetting() {
  const { t } = useTranslation();
  const fieldId = useId();
  const isLimited = useSubagentMaxTurnsEnabled();
  const setMaximum = useSetSubagentMaxTurns();
  return (
    <>
      <TitleWithHint
        title={t("settings:models.subagentLimit.title")}
        hint={t("settings:models.subagentLimit.tooltip")}
      />
      <SwitchSetting
        label={t("settings:models.subagentLimit.enabled")}
        checked={isLimited}
        onChange={useSetSubagentMaxTurnsEnabled()}
      />
      <SettingRow>
        <SettingLabel>
          <label htmlFor={fieldId}>{t("settings:models.subagentLimit.maximum")}</label>
        </SettingLabel>
        <NumberField
          id={fieldId}
          min={1}
          step={1}
          disabled={!isLimited}
          value={useSubagentMaxTurns()}
          onChange={(count) => {
            // An empty field or a fraction such as 2.5 fails the first test, 0 and negative
            // numbers the second. The stored maximum then stays. There is no upper bound here.
            if (Number.isInteger(count) && Number(count) > 0) setMaximum(count);
          }}
        />
      </SettingRow>
      <SettingDescription>{t("settings:models.subagentLimit.description")}</SettingDescription>
    </>
  );
}
