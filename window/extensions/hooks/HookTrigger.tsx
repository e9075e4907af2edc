/*
 * Edits when a hook fires: a picker sets the event and the tool, and rows below it narrow that
 * down with conditions on text fields. The exported components are controlled. They read the draft
 * from their props and report changed fields as a partial draft, which the owner has to merge into
 * its own copy. What ties them together is fieldOptions: the event and tool decide which fields a
 * condition may check, so a new trigger also rewrites the conditions.
 */
import type { HookMatch } from "../../../contract";
import { useTranslation } from "../../i18n";
import { CloseIcon, ErrorText, IconButton, Select, Stack, TextInput } from "../../kit";
import { Line, LinkButton } from "../parts/parts";
import { fieldOptions, HOOK_TOOLS, type HookDraft, hookFieldLabel, isBrokenRegex } from "./hookDraft";
import styles from "./hooks.module.css";

export interface DraftProps {
  draft: HookDraft;
  onChange(fields: Partial<HookDraft>): void;
}

/**
 * The select packs event and tool into one value: "prompt", "anyTool", or "tool:" followed by the
 * tool's name. `choose` unpacks the same three forms, so both sides have to change together.
 */
export function HookEventPicker({ draft: { event, toolName, conditions }, onChange }: DraftProps) {
  const { t } = useTranslation();
  const choose = (value: string) => {
    // "tool:Bash" gives tool_after with toolName "Bash". "anyTool" doesn't match the expression,
    // so toolName is undefined, but the key is still present and clears the earlier tool when the
    // owner spreads these fields over its draft.
    const trigger = {
      event: value === "prompt" ? "user_message_submitted" : "tool_after",
      toolName: /^tool:(.+)/.exec(value)?.[1],
    } as const;
    const fields = fieldOptions(trigger);
    // Trigger and conditions go out in one call, so the draft doesn't pass through a state where
    // they disagree. A condition on a field that the new trigger lacks keeps its pattern and moves
    // to the first field: after a switch to "prompt", a condition on `command` checks `prompt`.
    onChange({
      ...trigger,
      conditions: conditions.map((one) => (fields.includes(one.field) ? one : { ...one, field: fields[0] })),
    });
  };
  return (
    <Select
      aria-label={t("settings:hooks.kw.when")}
      value={event === "user_message_submitted" ? "prompt" : toolName ? `tool:${toolName}` : "anyTool"}
      onChange={({ target }) => choose(target.value)}
    >
      <option value="prompt">{t("settings:hooks.when.prompt")}</option>
      <option value="anyTool">{t("settings:hooks.when.anyTool")}</option>
      {HOOK_TOOLS.map((tool) => (
        <option key={tool} value={`tool:${tool}`}>
          {t("settings:hooks.when.tool", { tool })}
        </option>
      ))}
    </Select>
  );
}

interface ConditionProps {
  fields: readonly string[];
  condition: HookMatch;
  /**
   * null asks the owner to remove the row.
   */
  onChange(condition: HookMatch | null): void;
}

function HookConditionRow({ fields, condition, onChange }: ConditionProps) {
  const { t } = useTranslation();
  const { field, pattern, isRegex } = condition;
  // A stored condition may name a field that the trigger doesn't offer. It is added in front, so
  // that the select can show it and the user doesn't lose it unawares.
  const options = fields.includes(field) ? fields : [field, ...fields];
  return (
    <>
      <Line>
        {options.length === 1 ? (
          hookFieldLabel(field)
        ) : (
          <Select
            aria-label={t("settings:hooks.dialog.field")}
            value={field}
            onChange={({ target }) => onChange({ ...condition, field: target.value })}
          >
            {options.map((one) => (
              <option key={one} value={one}>
                {hookFieldLabel(one)}
              </option>
            ))}
          </Select>
        )}
        <Select
          aria-label={t("settings:hooks.dialog.operator")}
          value={isRegex ? "matches" : "contains"}
          onChange={({ target }) => onChange({ ...condition, isRegex: target.value === "matches" })}
        >
          <option value="contains">{t("settings:hooks.op.contains")}</option>
          <option value="matches">{t("settings:hooks.op.matches")}</option>
        </Select>
        <TextInput
          className={styles.pattern}
          aria-label={t("settings:hooks.dialog.patternPlaceholder")}
          placeholder={t("settings:hooks.dialog.patternPlaceholder")}
          spellCheck={false}
          value={pattern}
          onChange={({ target }) => onChange({ ...condition, pattern: target.value })}
        />
        <IconButton
          icon={CloseIcon}
          label={t("settings:hooks.dialog.removeCondition")}
          onClick={() => onChange(null)}
        />
      </Line>
      {isBrokenRegex(condition) && <ErrorText>{t("settings:hooks.dialog.regexError")}</ErrorText>}
    </>
  );
}

/**
 * Sends a whole new conditions array for each edit. In the flatMap, a changed row replaces the one
 * at its index, and null becomes an empty array, which drops the row: null for index 0 of [a, b]
 * leaves [b]. An added row starts with an empty pattern, and draftToHook leaves it out if it is
 * still blank on saving.
 */
export function HookConditions({ draft, onChange }: DraftProps) {
  const { t } = useTranslation();
  const { conditions } = draft;
  const fields = fieldOptions(draft);
  return (
    <Stack>
      {conditions.map((condition, index) => (
        <HookConditionRow
          // biome-ignore lint/suspicious/noArrayIndexKey: a row has no state of its own
          key={index}
          fields={fields}
          condition={condition}
          onChange={(changed) =>
            onChange({ conditions: conditions.flatMap((one, at) => (at === index ? (changed ?? []) : one)) })
          }
        />
      ))}
      <div className={styles.control}>
        <LinkButton
          onClick={() => onChange({ conditions: [...conditions, { field: fields[0], pattern: "" }] })}
        >
          +{" "}
          {t(
            conditions.length
              ? "settings:hooks.dialog.addAnotherCondition"
              : "settings:hooks.dialog.addCondition",
          )}
        </LinkButton>
      </div>
    </Stack>
  );
}
