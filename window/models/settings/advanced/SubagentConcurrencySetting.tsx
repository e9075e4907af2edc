/*
 * Shows the number field for how many sub-agents may run at once, from 1 to the contract's
 * maximum. The field and the description take the limit from the same constant, so they can't
 * disagree. Only whole numbers are stored; for other input the setting stays as it was.
 */
import { DEFAULT_SUBAGENT_CONCURRENCY, MAX_SUBAGENT_CONCURRENCY } from "../../../../contract";
import { useSetSubagentMaxConcurrent, useSubagentMaxConcurrent } from "../../../core";
import { useTranslation } from "../../../i18n";
import { NumberField, SettingDescription, SettingLabel, SettingRow } from "../../../kit";
import { TitleWithHint } from "./TitleWithHint";

/**
 * Joins the label to the field. Being fixed, it allows one such field in the document.
 */
const FIELD_ID = "subagent-max-concurrent-field";

export function SubagentConcurrencySetting() {
  const { t } = useTranslation();
  const setCount = useSetSubagentMaxConcurrent();
  return (
    <>
      <TitleWithHint
        title={t("settings:models.subagentConcurrency.title")}
        hint={t("settings:models.subagentConcurrency.tooltip")}
      />
      <SettingRow>
        <SettingLabel>
          <label htmlFor={FIELD_ID}>{t("settings:models.subagentConcurrency.label")}</label>
        </SettingLabel>
        <NumberField
          id={FIELD_ID}
          min={1}
          max={MAX_SUBAGENT_CONCURRENCY}
          step={1}
          value={useSubagentMaxConcurrent()}
          onChange={(count) => Number.isInteger(count) && setCount(count)}
        />
      </SettingRow>
      <SettingDescription>
        {t("settings:models.subagentConcurrency.description", {
          min: 1,
          max: MAX_SUBAGENT_CONCURRENCY,
          default: DEFAULT_SUBAGENT_CONCURRENCY,
        })}
      </SettingDescription>
    </>
  );
}
