/*
 * Edits a model's name and shows an icon with the reason if the name is blank or a duplicate. The
 * caller owns the value and hears of each change, valid or not.
 */
import { useEffect, useRef } from "react";
import { useTranslation } from "../../../i18n";
import { ErrorIcon, SettingInput } from "../../../kit";
import styles from "./ModelNameField.module.css";

interface ModelNameFieldProps {
  name: string;
  isNew: boolean;
  isDuplicate: boolean;
  onChange: (name: string) => void;
}

/** The field for the name that is sent to the provider. An invalid name is marked, but still stored. */
export function ModelNameField({ name, isNew, isDuplicate, onChange }: ModelNameFieldProps) {
  const { t } = useTranslation();
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    // Runs on mount and again when isNew turns true, as the table may learn the added model's id
    // only after the row is drawn.
    if (isNew) field.current?.focus();
  }, [isNew]);
  // The duplicate message wins, so a second blank name is reported as a duplicate. A good name
  // gives false and no icon.
  const problem = isDuplicate
    ? t("settings:models.table.tooltip.duplicateModel")
    : !name.trim() && t("settings:models.table.tooltip.modelNameRequired");
  return (
    <span className={styles.name}>
      <SettingInput
        ref={field}
        aria-label={t("settings:models.table.header.modelName")}
        placeholder={t("settings:models.table.header.modelName")}
        aria-invalid={isDuplicate}
        className={isDuplicate ? styles.duplicate : undefined}
        spellCheck={false}
        value={name}
        onChange={onChange}
      />
      {problem && (
        <span role="img" aria-label={problem} title={problem} className={styles.problem}>
          <ErrorIcon size={14} />
        </span>
      )}
    </span>
  );
}
