import type { ApiCompatibility, ProviderModel } from "../../../../contract";
import { useGlobalStore } from "../../../core";
import { type TextKey, useTranslation } from "../../../i18n";
import { Input, Select } from "../../../settings/controls";
import { ErrorIcon, IconButton, TrashIcon } from "../../../workspace/kit";
import { defaultCompletionReserve } from "../../catalogue";
import { debouncedValidateApiKey } from "../../keys/typedKeys";
import { NumberField } from "../NumberField";
import { deleteModel } from "../providerActions";
import type { Column } from "./columns";
import styles from "./EditableCell.module.css";
import type { ModelRowProps } from "./ModelCells";

interface CellProps extends ModelRowProps {
  column: Column["id"];
}

const PROTOCOLS: [value: ApiCompatibility | "", label: TextKey][] = [
  ["", "settings:models.table.api.auto"],
  ["openai-chat-completions", "settings:models.table.api.chatCompletions"],
  ["openai-responses", "settings:models.table.api.responses"],
  ["anthropic-messages", "settings:models.table.api.anthropic"],
];

/** One field of a model that the user looks after. Every change is written at once. */
export function EditableCell({ column, providerId, model, isDuplicate }: CellProps) {
  const { t } = useTranslation();
  const { updateModelOnProvider, updateProviderFields } = useGlobalStore.getState();
  const write = (patch: Partial<ProviderModel>) => updateModelOnProvider(providerId, model.id, patch);
  switch (column) {
    case "name": {
      const problem = isDuplicate
        ? t("settings:models.table.tooltip.duplicateModel")
        : !model.name.trim() && t("settings:models.table.tooltip.modelNameRequired");
      return (
        <span className={styles.name}>
          <Input
            aria-label={t("settings:models.table.header.modelName")}
            placeholder={t("settings:models.table.header.modelName")}
            aria-invalid={isDuplicate}
            className={isDuplicate ? styles.duplicate : undefined}
            spellCheck={false}
            value={model.name}
            onChange={(event) => {
              // By another name it's the user's own, which a discovery leaves alone.
              write({ name: event.target.value, isManual: true });
              debouncedValidateApiKey(providerId);
            }}
          />
          {problem && (
            <span role="img" aria-label={problem} title={problem} className={styles.problem}>
              <ErrorIcon size={14} />
            </span>
          )}
        </span>
      );
    }
    case "endpoint":
      return (
        <Input
          aria-label={t("settings:models.table.header.baseAddress")}
          placeholder={t("settings:models.table.placeholder.endpointUrl")}
          className={styles.text}
          spellCheck={false}
          value={model.apiEndpoint ?? ""}
          onChange={(event) => {
            const apiEndpoint = event.target.value;
            write({ apiEndpoint });
            updateProviderFields(providerId, { apiEndpoint });
            debouncedValidateApiKey(providerId);
          }}
        />
      );
    case "temperature":
      return (
        <NumberField
          min={0}
          step="any"
          aria-label={t("settings:model.temperature.label")}
          placeholder={t("settings:models.table.placeholder.temp")}
          className={styles.text}
          value={model.temperature}
          onChange={(temperature) => write({ temperature })}
        />
      );
    case "context":
      return (
        <NumberField
          min={0}
          aria-label={t("settings:models.table.header.context")}
          placeholder={t("settings:models.table.header.context")}
          className={styles.text}
          value={model.max_tokens}
          onChange={(max_tokens) => write({ max_tokens })}
        />
      );
    case "maxOutput":
      return (
        <NumberField
          min={0}
          aria-label={t("settings:models.table.header.maxOutput")}
          placeholder={String(defaultCompletionReserve(model.max_tokens) ?? "")}
          className={styles.text}
          value={model.max_completion_tokens}
          onChange={(max_completion_tokens) => write({ max_completion_tokens })}
        />
      );
    case "api": {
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
    default:
      return null;
  }
}
