/*
 * Lets the user pick the helper model and shows which one is in force. The saved preset is checked
 * against the providers and their key states on each render, and a fallback may take its place in
 * the select. The saved choice itself changes only when the user picks an option or accepts the
 * fallback in the notice.
 */
import {
  getDisplayName,
  getUnavailabilityReasonMessage,
  localizeModelDisplayName,
  type PresetValidation,
  validateOrFallback,
} from "../../../catalogue";
import {
  useApiKeyValidationStatus,
  useProviders,
  useSelectedMergeModelPreset,
  useSetSelectedMergeModelPreset,
} from "../../../core";
import { useTranslation } from "../../../i18n";
import { Button, SectionHeader, Select, SettingDescription, SettingRow } from "../../../kit";
import { ModelGroups, toModelValue } from "../ModelGroups";
import styles from "./HelperModelSetting.module.css";
import { findHelperModels, toHelperPreset } from "./helperModels";
import { TitleWithHint } from "./TitleWithHint";

/**
 * Value of the disabled option that names the saved model while a fallback is used. It is also the
 * select's value when there is no fallback preset either.
 */
const UNAVAILABLE = "__UNAVAILABLE__";

/** The setting for the model that writes titles, summaries and the like. */
export function HelperModelSetting() {
  const { t } = useTranslation();
  const providers = useProviders();
  const states = useApiKeyValidationStatus();
  const saved = useSelectedMergeModelPreset();
  const choose = useSetSelectedMergeModelPreset();
  // The early return below must stay after the hooks, since React needs the same hooks in the same
  // order on each render.
  const offered = findHelperModels(providers, states);
  if (offered.length === 0)
    return (
      <>
        <SectionHeader>{t("settings:models.helperModel.title")}</SectionHeader>
        <SettingDescription>{t("settings:models.helperModel.noProvidersReady")}</SettingDescription>
      </>
    );

  // With nothing saved there is nothing to validate, and the select shows "automatic" through the
  // empty value.
  const inForce = saved && validateOrFallback(saved, providers, states, "merge");
  const fallback = inForce?.usedFallback ? inForce : null;
  const savedName = saved && localizeModelDisplayName(getDisplayName(saved, providers));
  const options = offered.flatMap(({ provider, models }) =>
    models.map((model) => ({ value: toModelValue(provider.id, model.id), provider, model })),
  );
  const active = fallback ? fallback.preset : saved;
  // If saved "p::m" is unavailable and the fallback is "q::n", the select shows "q::n" with the
  // warning style. Without a fallback preset it shows the disabled option.
  const value = active ? toModelValue(active.provider_id, active.model_id) : saved ? UNAVAILABLE : "";
  // A preset in force can be missing from the offered models, for example when it isn't small
  // enough for them. It then gets an extra option, as the select would otherwise have none for its
  // value.
  const isListed = options.some((option) => option.value === value);

  return (
    <>
      <TitleWithHint
        title={t("settings:models.helperModel.title")}
        hint={[
          `${t("settings:models.helperModel.scoreFormula")}: ${t("settings:models.helperModel.scoreFormulaExpr")}`,
          t("settings:models.helperModel.scoreHint"),
          t("settings:models.helperModel.scoreHint2"),
        ].join("\n")}
      />
      <SettingRow>
        <Select
          aria-label={t("settings:models.helperModel.title")}
          className={fallback ? styles.warning : undefined}
          value={value}
          onChange={(event) => {
            // The extra options aren't in this list, so choosing one saves nothing.
            const chosen = options.find((option) => option.value === event.target.value);
            if (chosen) choose(toHelperPreset(chosen.provider, chosen.model));
          }}
        >
          {!saved && <option value="">{t("settings:models.helperModel.automatic")}</option>}
          {fallback && (
            <option value={UNAVAILABLE} disabled>
              ⚠ {savedName} {t("settings:models.helperModel.unavailableSuffix")}
            </option>
          )}
          {active && !isListed && (
            <option value={value}>
              {t("settings:models.helperModel.currentPrefix")}{" "}
              {localizeModelDisplayName(getDisplayName(active, providers))}
            </option>
          )}
          <ModelGroups offered={offered} />
        </Select>
      </SettingRow>
      {fallback && <FallbackNotice savedName={savedName ?? ""} fallback={fallback} />}
      <SettingDescription>{t("settings:models.helperModel.description")}</SettingDescription>
    </>
  );
}

/**
 * Tells why the saved model isn't used and what replaces it. The button saves the fallback as the
 * new choice, which ends the mismatch; with no fallback preset there is nothing to save and no
 * button.
 */
function FallbackNotice({ savedName, fallback }: { savedName: string; fallback: PresetValidation }) {
  const { t } = useTranslation();
  const choose = useSetSelectedMergeModelPreset();
  const { preset, reason } = fallback;
  return (
    <div role="status" className={styles.notice}>
      <span>
        {t("settings:models.helperModel.savedSelectionPrefix")} {savedName}{" "}
        {t("settings:models.helperModel.isNotAvailable")} — {getUnavailabilityReasonMessage(reason)}.{" "}
        {t("settings:models.helperModel.usingFallbackPrefix")}
        {preset ? `${preset.provider} / ${preset.model}` : "—"}
        {t("settings:models.helperModel.usingFallbackSuffix")}
      </span>
      {preset && (
        <Button onClick={() => choose(preset)}>{t("settings:models.helperModel.clearWarning")}</Button>
      )}
    </div>
  );
}
