/*
 * Edits the ladder of models for a task's attempts, one row per attempt in order. The ladder lives
 * in the store, and each change hands setLadder a new array. The usable providers are filtered
 * once and passed to each Rung, which finds its entry among their models and reports a whole new
 * entry through onChange.
 */
import type { ModelLadderEntry, ModelProvider, ProviderModel, ReasoningEffort } from "../../../contract";
import { isProviderValid, localizeModelTier, supportsReasoning } from "../../catalogue";
import { CHATS_MODEL, useGlobalStore, useOrchestrationModels } from "../../core";
import { type TextKey, useTranslation } from "../../i18n";
import { Button, CloseIcon, IconButton, SectionHeader, Select, SettingDescription } from "../../kit";
import styles from "./OrchestrationModelsEditor.module.css";

/**
 * Limits only the add button: a longer stored ladder is still shown in full.
 */
const ORCHESTRATION_MAX_ATTEMPTS = 6;

const EFFORT_LABELS: Record<ReasoningEffort, TextKey> = {
  on: "settings:orchestration.effort.on",
  off: "chat:reasoning.off",
  max: "settings:orchestration.effort.max",
  xhigh: "settings:orchestration.effort.xhigh",
  high: "chat:reasoning.effort.high.label",
  medium: "settings:orchestration.effort.medium",
  low: "chat:reasoning.effort.low.label",
  none: "chat:reasoning.effort.none.label",
};
/**
 * Sets the order of the effort menu; on and off are missing because effortsOf returns them
 * separately.
 */
const LEVELS: ReasoningEffort[] = ["max", "xhigh", "high", "medium", "low", "none"];

/**
 * An on-off model gets just those two choices. Otherwise the allowed efforts filter LEVELS, so low
 * and high come out as high, low. A missing or empty list counts as no restriction.
 */
function effortsOf({ capabilities }: ProviderModel): ReasoningEffort[] {
  if (capabilities?.reasoningType === "on-off") return ["on", "off"];
  const allowed = capabilities?.allowedReasoningEfforts;
  return allowed?.length ? LEVELS.filter((level) => allowed.includes(level)) : LEVELS;
}

/**
 * The capability's own default wins, then "on" for on-off models, then the model's
 * reasoning_effort, and "high" when none is set.
 */
const defaultReasoningEffort = ({ capabilities, reasoning_effort }: ProviderModel): ReasoningEffort =>
  capabilities?.defaultReasoningEffort ??
  (capabilities?.reasoningType === "on-off" ? "on" : (reasoning_effort ?? "high"));

/**
 * Joins both ids because two providers can offer the same model id. Keys are compared whole and
 * never split, so ids may contain colons.
 */
const ladderEntryKey = (providerId: string, modelId: string): string => `${providerId}::${modelId}`;

/** The models for a task of a plan: one for each attempt. */
export function OrchestrationModelsEditor() {
  const { t } = useTranslation();
  // Adding repeats the last entry, or takes CHATS_MODEL if the ladder is empty. Removing is
  // disabled below two rows, so the last one stays.
  const ladder = useOrchestrationModels();
  const setLadder = useGlobalStore((state) => state.setOrchestrationModels);
  const keyStates = useGlobalStore((state) => state.apiKeyValidationStatus);
  // Providers whose key check is still loading stay listed, so their rows don't read as
  // unavailable meanwhile.
  const providers = useGlobalStore((state) => state.providers).filter(
    (provider) => isProviderValid(keyStates, provider) || keyStates[provider.id]?.status === "loading",
  );
  const isFull = ladder.length >= ORCHESTRATION_MAX_ATTEMPTS;
  return (
    <div className={styles.editor}>
      <SectionHeader>{t("settings:orchestration.title")}</SectionHeader>
      <SettingDescription>{t("settings:orchestration.description")}</SettingDescription>
      {ladder.map((entry, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows are known only by their position
        <div key={index} className={styles.row}>
          <span className={styles.number}>{index + 1}</span>
          <Rung
            entry={entry}
            number={index + 1}
            providers={providers}
            onChange={(next) => setLadder(ladder.with(index, next))}
          />
          <IconButton
            icon={CloseIcon}
            iconSize={14}
            label={t(
              ladder.length > 1 ? "common:buttons.remove" : "settings:orchestration.atLeastOneModelRequired",
            )}
            disabled={ladder.length < 2}
            onClick={() => setLadder(ladder.toSpliced(index, 1))}
          />
        </div>
      ))}
      <div className={styles.footer}>
        <Button
          disabled={isFull}
          title={
            isFull
              ? t("settings:orchestrationModels.maxAttempts", { max: ORCHESTRATION_MAX_ATTEMPTS })
              : t("settings:orchestration.addAttempt")
          }
          onClick={() => setLadder([...ladder, ladder.at(-1) ?? CHATS_MODEL])}
        >
          {t("common:buttons.add2")}
        </Button>
        {ladder.length}/{ORCHESTRATION_MAX_ATTEMPTS}
      </div>
    </div>
  );
}

interface RungProps {
  entry: ModelLadderEntry;
  number: number;
  providers: ModelProvider[];
  onChange(entry: ModelLadderEntry): void;
}

function Rung({ entry, number, providers, onChange }: RungProps) {
  const { t } = useTranslation();
  const options = providers.flatMap(({ id, models }) =>
    models.map((model) => ({ key: ladderEntryKey(id, model.id), providerId: id, model })),
  );
  // Model ids match regardless of case, so a stored id in other casing still selects its option.
  // Without a match, the select shows a disabled placeholder with the entry's model id, or the
  // chat model text if that is empty.
  const chosen = options.find(
    ({ providerId, model }) =>
      providerId === entry.providerId && model.id.toLowerCase() === entry.modelId.toLowerCase(),
  );
  const choose = (wanted: string) => {
    // An unknown key gives an empty object, so nothing is written.
    const { providerId, model } = options.find(({ key }) => key === wanted) ?? {};
    // The entry is built anew rather than spread, because the new model may not offer the effort
    // chosen for the previous one.
    if (providerId && model)
      onChange({
        providerId,
        modelId: model.id,
        ...(supportsReasoning(model) && { reasoningEffort: defaultReasoningEffort(model) }),
      });
  };
  return (
    <>
      <Select
        className={styles.model}
        aria-label={t("settings:orchestration.modelOfAttempt", { number })}
        value={chosen?.key ?? ""}
        onChange={({ target }) => choose(target.value)}
      >
        {!chosen && (
          <option value="" disabled>
            {entry.modelId
              ? t("settings:orchestration.unavailable", { model: entry.modelId })
              : t("settings:orchestration.chatsModel")}
          </option>
        )}
        {providers.map(({ id, name, models }) => (
          <optgroup key={id} label={name}>
            {models.map((model) => (
              <option key={model.id} value={ladderEntryKey(id, model.id)}>
                {localizeModelTier(model.displayName || model.name || model.id)}
              </option>
            ))}
          </optgroup>
        ))}
      </Select>
      {chosen && supportsReasoning(chosen.model) && (
        <Select
          title={t("settings:orchestration.reasoningEffortTitle")}
          value={entry.reasoningEffort ?? defaultReasoningEffort(chosen.model)}
          onChange={({ target }) => onChange({ ...entry, reasoningEffort: target.value as ReasoningEffort })}
        >
          {effortsOf(chosen.model).map((effort) => (
            <option key={effort} value={effort}>
              {t(EFFORT_LABELS[effort])}
            </option>
          ))}
        </Select>
      )}
    </>
  );
}
