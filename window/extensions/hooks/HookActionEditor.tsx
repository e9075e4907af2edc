/*
 * Edits what a hook does: inject a text or run a command. The component holds no state of its own;
 * it shows the draft and reports each edit through `onChange` as an object with only the changed
 * field. The chosen action type decides which text field is edited, and the chips append
 * placeholders to that same field.
 */
import { DEFAULT_HOOK_TIMEOUT_MS, HOOK_TOOL_INPUT_FIELDS } from "../../../contract";
import { type Translate, useTranslation } from "../../i18n";
import { ChipButton, ErrorText, Muted, Row, Stack, TextArea, TextInput } from "../../kit";
import { Line, Tabs } from "../parts/parts";
import parts from "../parts/parts.module.css";
import type { DraftProps } from "./HookTrigger";
import { type HookDraft, isBadTimeout } from "./hookDraft";
import styles from "./hooks.module.css";

/** The placeholders that the host can fill in for this event. */
function hookTokenChips(
  { event, toolName }: HookDraft,
  t: Translate,
): { insert: string; tip: string; literal?: boolean }[] {
  // The outer braces are literal, so `chip("prompt")` inserts `{{prompt}}`.
  const chip = (id: "prompt" | "toolName" | "output" | "success") => ({
    insert: `{{${id}}}`,
    tip: t(`settings:hooks.tip.${id}`),
  });
  if (event === "user_message_submitted") return [chip("prompt")];
  // With a tool chosen, its input fields come first and the tool's name is offered as plain text,
  // since it is already known. Without one, no input fields are listed and `{{toolName}}` stands
  // in for the name.
  return [
    ...(HOOK_TOOL_INPUT_FIELDS[toolName ?? ""] ?? []).map((field) => ({
      insert: `{{${field}}}`,
      tip: t("settings:hooks.tip.input", { field }),
    })),
    toolName
      ? { insert: toolName, tip: t("settings:hooks.tip.toolNameLiteral", { tool: toolName }), literal: true }
      : chip("toolName"),
    chip("output"),
    chip("success"),
  ];
}

export function HookActionEditor({ draft, onChange }: DraftProps) {
  const { t } = useTranslation();
  const { actionType, timeoutMs = DEFAULT_HOOK_TIMEOUT_MS } = draft;
  const isCommand = actionType === "command";
  // Command and context are separate fields of the draft, so switching the tab sends only
  // `actionType` and leaves the other text untouched.
  const field = isCommand ? "command" : "context";
  const text = draft[field];
  const tabs = {
    inject: t("settings:hooks.dialog.actionInject"),
    command: t("settings:hooks.dialog.actionCommand"),
  };
  // Shared by the one-line input and the text area, so both edit `field` in the same way.
  const control = {
    "aria-label": tabs[actionType],
    value: text,
    onChange: ({ target }: { target: { value: string } }) => onChange({ [field]: target.value }),
  };
  // A chip adds a space only after text that doesn't already end in one: `echo` becomes `echo
  // {{output}}`, while an empty field gets just the placeholder. The timeout is typed in seconds
  // and kept in milliseconds, so 1.5 becomes 1500 and an emptied input becomes 0. That input uses
  // `defaultValue`, so the conversion doesn't rewrite what the user is still typing.
  return (
    <Stack>
      <Tabs tabs={tabs} value={actionType} onChange={(actionType) => onChange({ actionType })} />
      {isCommand ? (
        <TextInput className={parts.mono} placeholder="./scripts/hook.sh" spellCheck={false} {...control} />
      ) : (
        <TextArea
          className={styles.message}
          placeholder={t("settings:hooks.dialog.contextPlaceholder")}
          {...control}
        />
      )}
      <Muted>
        {t(isCommand ? "settings:hooks.dialog.commandHint" : "settings:hooks.dialog.contextHelp")}
      </Muted>
      <Row>
        <Muted>{t("settings:hooks.dialog.tokensLabel")}</Muted>
        {hookTokenChips(draft, t).map(({ insert, tip, literal }) => (
          <ChipButton
            key={insert}
            tone={literal ? "neutral" : "accent"}
            title={tip}
            onClick={() => onChange({ [field]: `${text}${/[^ ]$/.test(text) ? " " : ""}${insert}` })}
          >
            {insert}
          </ChipButton>
        ))}
      </Row>
      {isCommand && (
        <Line>
          {t("settings:hooks.dialog.timeout")}
          <TextInput
            type="number"
            className={styles.seconds}
            aria-label={t("settings:hooks.dialog.timeout")}
            min={0}
            step="any"
            defaultValue={timeoutMs / 1000 || ""}
            onChange={({ target }) => onChange({ timeoutMs: Math.round(Number(target.value) * 1000) })}
          />
          <Muted>{t("settings:hooks.dialog.timeoutHint")}</Muted>
        </Line>
      )}
      {isCommand && isBadTimeout(timeoutMs) && (
        <ErrorText>{t("settings:hooks.dialog.timeoutError")}</ErrorText>
      )}
    </Stack>
  );
}
