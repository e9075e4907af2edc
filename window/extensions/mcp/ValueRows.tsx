/*
 * Edits a list of named values, either environment variables or headers, for a form that owns the
 * rows. `ValueRows` keeps no copy: each change builds a new array and passes it to `onChange`, and
 * the next render shows what the owner made of it. Only whether a value is revealed is local to a
 * row. A stored secret appears as a mask until the user reveals it or types over it.
 */
import { useState } from "react";
import { holdsEnvReference, SECRET_MASK } from "../../../contract";
import { type TextKey, useTranslation } from "../../i18n";
import { CloseIcon, EyeIcon, EyeOffIcon, IconButton, TextInput } from "../../kit";
import { Line, LinkButton } from "../parts/parts";
import parts from "../parts/parts.module.css";
import { newRow, type ValueRow } from "./serverForm";

/**
 * `satisfies` checks that the entries are known text keys but keeps the exact literals, from which
 * `Kind` is derived. Another kind needs all eight texts, because `RowFields` and `ValueRows` look
 * them up by the same names.
 */
const TEXTS = {
  env: {
    title: "settings:mcp.dialog.envVarsLabel",
    placeholder: "settings:mcp.dialog.envKeyPlaceholder",
    key: "settings:mcpServerDialog.envKeyAriaLabel",
    value: "settings:mcpServerDialog.envValueAriaLabel",
    remove: "settings:mcpServerDialog.removeVariableAriaLabel",
    show: "settings:mcp.dialog.showValue",
    hide: "settings:mcp.dialog.hideValue",
    add: "settings:mcp.dialog.addVariable",
  },
  headers: {
    title: "settings:mcp.dialog.headersLabel",
    placeholder: "settings:mcp.dialog.headerNamePlaceholder",
    key: "settings:mcpServerDialog.headerNameAriaLabel",
    value: "settings:mcpServerDialog.headerValueAriaLabel",
    remove: "settings:mcpServerDialog.removeHeaderAriaLabel",
    show: "settings:mcp.dialog.showHeaderValue",
    hide: "settings:mcp.dialog.hideHeaderValue",
    add: "settings:mcp.dialog.addHeader",
  },
} satisfies Record<string, Record<string, TextKey>>;

type Kind = keyof typeof TEXTS;

interface RowProps {
  kind: Kind;
  row: ValueRow;
  index: number;
  /**
   * `null` asks for the row to be removed; a row replaces the old one.
   */
  onChange(row: ValueRow | null): void;
}

function RowFields({ kind, row, index, onChange }: RowProps) {
  const { t } = useTranslation();
  const texts = TEXTS[kind];
  const [isShown, setShown] = useState(false);
  // The row holds the mask itself in place of the secret, so an untouched secret goes back to the
  // form as the mask.
  const isMasked = row.value === SECRET_MASK;
  // A reference such as `${TOKEN}` isn't masked, because dots would look like a stored secret.
  const isReference = row.value === row.stored?.value && holdsEnvReference(row.value);
  // A revealed mask shows `row.secret`, or the mask if there is no secret, and editing it then
  // stores the whole edited text. While hidden, the field holds the mask plus what was typed, so
  // the dots are stripped: typing "a" after them stores just "a". A row that mounts without a key
  // takes the focus.
  return (
    <Line>
      <TextInput
        className={parts.grow}
        autoFocus={!row.key}
        aria-label={t(texts.key, { index })}
        placeholder={t(texts.placeholder)}
        spellCheck={false}
        value={row.key}
        onChange={({ target }) => onChange({ ...row, key: target.value })}
      />
      <TextInput
        className={parts.grow}
        type={isShown || isReference ? "text" : "password"}
        autoComplete="off"
        aria-label={t(texts.value, { index })}
        placeholder={t("settings:mcp.dialog.valuePlaceholder")}
        spellCheck={false}
        value={isShown && isMasked ? (row.secret ?? row.value) : row.value}
        // Typing into a masked value starts a new one.
        onChange={({ target: { value } }) =>
          onChange({ ...row, value: isMasked && !isShown ? value.replaceAll("•", "") : value })
        }
      />
      <IconButton
        icon={isShown ? EyeOffIcon : EyeIcon}
        label={t(isShown ? texts.hide : texts.show)}
        onClick={() => setShown(!isShown)}
      />
      <IconButton icon={CloseIcon} label={t(texts.remove, { index })} onClick={() => onChange(null)} />
    </Line>
  );
}

/**
 * A row is found by identity, so `onChange` must get the very objects in `rows`. `flatMap` lets
 * one expression replace or remove: with rows A and B, `null` for B becomes an empty array and
 * leaves just A. Keying by `row.id` keeps a revealed value with its own row when an earlier one is
 * removed.
 */
export function ValueRows({
  kind,
  rows,
  onChange,
}: {
  kind: Kind;
  rows: ValueRow[];
  onChange(rows: ValueRow[]): void;
}) {
  const { t } = useTranslation();
  return (
    <div className={parts.field}>
      {t(TEXTS[kind].title)}
      {rows.map((row, at) => (
        <RowFields
          key={row.id}
          kind={kind}
          row={row}
          index={at + 1}
          onChange={(changed) => onChange(rows.flatMap((other) => (other === row ? (changed ?? []) : other)))}
        />
      ))}
      <div>
        <LinkButton onClick={() => onChange([...rows, newRow()])}>{t(TEXTS[kind].add)}</LinkButton>
      </div>
    </div>
  );
}
