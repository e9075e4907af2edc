/*
 * Draws one editable cell of a model and writes each change straight to the global store. The
 * column id picks the control, and the three number columns share one branch that NUMBERS
 * configures. The new value returns through the model prop, so no draft is kept here. Changes to
 * the name or address also schedule a key check, since they can affect whether the provider
 * answers.
 */
import { type ApiCompatibility, answerLimit, type ProviderModel } from "../../../../contract";
import { defaultCompletionReserve } from "../../../catalogue";
import { useGlobalStore } from "../../../core";
import { formatNumber, type TextKey, useTranslation } from "../../../i18n";
import { IconButton, NumberField, Select, SettingInput, TrashIcon } from "../../../kit";
import { debouncedValidateApiKey } from "../../keys/typedKeys";
import { deleteModel } from "../providerActions";
import type { Column } from "./columns";
import styles from "./EditableCell.module.css";
import type { ModelRowProps } from "./ModelCells";
import { ModelNameField } from "./ModelNameField";

interface CellProps extends ModelRowProps {
  column: Column["id"];
}

interface NumberColumn {
  field: "temperature" | "max_tokens" | "max_completion_tokens";
  label: TextKey;
  /** shown in the empty field; if missing, the field shows the value that applies while it's empty */
  placeholder?: TextKey;
}

/**
 * Keyed by column id, which differs from the model's field: "context" edits max_tokens and
 * "maxOutput" edits max_completion_tokens.
 */
const NUMBERS: Record<"temperature" | "context" | "maxOutput", NumberColumn> = {
  temperature: {
    field: "temperature",
    label: "settings:model.temperature.label",
    placeholder: "settings:models.table.placeholder.temp",
  },
  context: {
    field: "max_tokens",
    label: "settings:models.table.header.context",
    placeholder: "settings:models.table.header.context",
  },
  maxOutput: { field: "max_completion_tokens", label: "settings:models.table.header.maxOutput" },
};

const PROTOCOLS: [value: ApiCompatibility | "", label: TextKey][] = [
  ["", "settings:models.table.api.auto"],
  ["openai-chat-completions", "settings:models.table.api.chatCompletions"],
  ["openai-responses", "settings:models.table.api.responses"],
  ["anthropic-messages", "settings:models.table.api.anthropic"],
];

/** One editable field of a model. Every change is stored at once. */
export function EditableCell({ column, providerId, model, isNew, isDuplicate }: CellProps) {
  const { t } = useTranslation();
  // Read without subscribing, because only the actions are needed; changed values arrive through
  // the props.
  const { updateModelOnProvider, updateProviderFields } = useGlobalStore.getState();
  const write = (patch: Partial<ProviderModel>) => updateModelOnProvider(providerId, model.id, patch);
  switch (column) {
    case "name":
      return (
        <ModelNameField
          name={model.name}
          isNew={isNew}
          isDuplicate={isDuplicate}
          onChange={(name) => {
            // A renamed model becomes the user's own, so reloading the provider's list doesn't change it.
            write({ name, isManual: true });
            // Debounced, because this handler runs on every keystroke.
            debouncedValidateApiKey(providerId);
          }}
        />
      );
    case "endpoint":
      return (
        <SettingInput
          aria-label={t("settings:models.table.header.baseAddress")}
          placeholder={t("settings:models.table.placeholder.endpointUrl")}
          className={styles.text}
          spellCheck={false}
          value={model.apiEndpoint ?? ""}
          onChange={(apiEndpoint) => {
            // The address is written to both the model and its provider, so the address edited
            // last in any row becomes the provider's. Both writes come before the check is
            // scheduled.
            write({ apiEndpoint });
            updateProviderFields(providerId, { apiEndpoint });
            debouncedValidateApiKey(providerId);
          }}
        />
      );
    case "temperature":
    case "context":
    case "maxOutput": {
      const { field, label, placeholder } = NUMBERS[column];
      // A stored 0 counts as unset for the check below, just like an empty field.
      const value = model[field] || undefined;
      // Ends up as the placeholder of "maxOutput" only, the one number column without a
      // placeholder text. It follows from the model's context size.
      const reserve = defaultCompletionReserve(model.max_tokens);
      const asked = answerLimit(model);
      // A typed limit is refused if answerLimit arrives at another number. With 8000 typed and
      // 4000 as the result, the field is marked and the tooltip names 4000. An unset field
      // compares the result with itself and is never marked.
      const isRefused = column === "maxOutput" && (value ?? asked) !== asked;
      return (
        <NumberField
          min={0}
          step="any"
          aria-label={t(label)}
          placeholder={placeholder ? t(placeholder) : String(reserve ?? "")}
          className={styles.text}
          aria-invalid={isRefused}
          title={
            isRefused
              ? t("settings:models.table.tooltip.noRoom", { tokens: formatNumber(asked ?? 0) })
              : undefined
          }
          value={model[field]}
          onChange={(value) => write({ [field]: value })}
        />
      );
    }
    case "api": {
      // A detected protocol shows up as the selected option, just like a chosen one; only the
      // tooltip tells them apart.
      const isDetected = model.apiCompatibility && model.apiCompatibilitySource === "auto";
      return (
        <Select
          aria-label={t("settings:models.table.header.api")}
          title={t(
            isDetected
              ? "settings:models.table.tooltip.apiAutoDetected"
              : "settings:models.table.tooltip.apiCompatibility",
          )}
          value={model.apiCompatibility ?? ""}
          onChange={(event) => {
            // The automatic option has the value "", which becomes undefined here. The write below
            // then clears the source as well, so no "user" mark stays behind without a protocol.
            const apiCompatibility = (event.target.value || undefined) as ApiCompatibility | undefined;
            write({ apiCompatibility, apiCompatibilitySource: apiCompatibility && "user" });
          }}
        >
          {PROTOCOLS.map(([value, label]) => (
            <option key={value} value={value}>
              {t(label)}
            </option>
          ))}
        </Select>
      );
    }
    case "remove":
      return (
        <IconButton
          icon={TrashIcon}
          iconSize={14}
          label={t("settings:models.table.tooltip.removeModel")}
          onClick={() => deleteModel(providerId, model.id)}
        />
      );
    // Columns of the read-only table, such as "cost", have no editor.
    default:
      return null;
  }
}
