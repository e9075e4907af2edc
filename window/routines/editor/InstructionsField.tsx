/*
 * Edits what the agent is told, what it may do and which model it uses. The form belongs to the
 * parent, and each input reports just its own field through `change`. The model list is derived
 * from the providers whose keys are valid. As the select works with strings, a model is turned
 * into a key for it and looked up again when chosen.
 */
import { useId, useMemo } from "react";
import type { ModelSelection } from "../../../contract";
import { getDisplayName, isProviderValid, toPreset } from "../../catalogue";
import { useApiKeyValidationStatus, useProviders } from "../../core";
import { useTranslation } from "../../i18n";
import { EyeIcon, ModelIcon, Row, WheelIcon } from "../../kit";
import { InfoLine } from "../parts/parts";
import styles from "./editor.module.css";
import type { FormFieldsProps } from "./routineForm";
import { SearchableSelect } from "./SearchableSelect";

/**
 * Joins both ids, because different providers may offer the same model id: provider "a" with model
 * "m" gives "a::m". No model gives "".
 */
const keyOf = (model: ModelSelection | null) => (model ? `${model.provider_id}::${model.model_id}` : "");

/**
 * Offers the models of all valid providers in one flat list, with the provider's name as hint.
 * Models for which toPreset returns nothing are left out, since an empty array adds nothing in
 * flatMap. The list is rebuilt only when the providers or the key states change.
 */
function useModelOptions() {
  const providers = useProviders();
  const keyStates = useApiKeyValidationStatus();
  return useMemo(
    () =>
      providers
        .filter((provider) => isProviderValid(keyStates, provider))
        .flatMap(({ id, name, models }) =>
          models.flatMap((model) => {
            const preset = toPreset({ provider_id: id, model_id: model.id }, providers);
            return preset
              ? { preset, value: keyOf(preset), label: getDisplayName(preset, providers), hint: name }
              : [];
          }),
        ),
    [providers, keyStates],
  );
}

/** The agent's instructions, permission and model. */
export function InstructionsField({ form, change }: FormFieldsProps) {
  const { t } = useTranslation();
  // Ties the label to the textarea with an id that stays unique if the field is rendered more than
  // once.
  const id = useId();
  // Also used to find the preset for a chosen key. If the form's model belongs to a provider that
  // is no longer valid, no option here matches it.
  const models = useModelOptions();
  return (
    <div className={styles.field}>
      <label className={styles.caption} htmlFor={id}>
        {t("routines:editor.instructionsLabel")}
      </label>
      <div className={styles.instructions}>
        <textarea
          id={id}
          placeholder={t("routines:editor.instructionsPlaceholder")}
          value={form.instructions}
          onChange={({ target }) => change({ instructions: target.value })}
        />
        <Row className={styles.footer}>
          <SearchableSelect
            ariaLabel={t("routines:editor.permissionsAria")}
            searchable={false}
            maxWidth={280}
            value={form.permission}
            options={[
              { value: "all", label: t("routines:editor.permissionEverything"), icon: WheelIcon },
              { value: "readonly", label: t("routines:editor.permissionReadOnly"), icon: EyeIcon },
            ]}
            onChange={(permission) => change({ permission })}
          />
          <SearchableSelect
            ariaLabel={t("routines:editor.modelAria")}
            placeholder={t("routines:editor.modelPlaceholder")}
            searchPlaceholder={t("routines:editor.modelSearchPlaceholder")}
            icon={ModelIcon}
            maxWidth={240}
            value={keyOf(form.model)}
            options={models}
            onChange={(key) => change({ model: models.find(({ value }) => value === key)?.preset })}
          />
        </Row>
      </div>
      {form.permission === "readonly" && <InfoLine>{t("routines:editor.permissionReadOnlyInfo")}</InfoLine>}
    </div>
  );
}
