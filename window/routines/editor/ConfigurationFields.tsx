/*
 * Edits a routine's notification, catch-up and connector settings on three tabs, one shown at a
 * time. The values live in the parent's form; each checkbox reports its new value through
 * `change`, and the form then comes back as props.
 */
import { useState } from "react";
import { useTranslation } from "../../i18n";
import { Muted, Row, Segmented, Stack } from "../../kit";
import styles from "./editor.module.css";
import { OptionCard } from "./OptionCard";
import type { FormFieldsProps } from "./routineForm";

/**
 * These ids serve as the type of the tab state and as the ends of the translation keys for the tab
 * labels.
 */
const TABS = ["notifications", "behavior", "connectors"] as const;

/**
 * Nested settings are passed to `change` as whole objects. The spread keeps the neighbouring
 * value: switching onDone must not lose onFail.
 */
export function ConfigurationFields({
  form: { notifications, behavior, permission },
  change,
}: FormFieldsProps) {
  const { t } = useTranslation();
  // Kept out of the form, so that switching tabs doesn't count as a change to the routine.
  const [tab, setTab] = useState<(typeof TABS)[number]>("notifications");
  return (
    <Stack>
      <Segmented
        label={t("routines:editor.configAria")}
        className={styles.choices}
        value={tab}
        options={TABS.map((id) => ({ id, label: t(`routines:editor.tab.${id}`) }))}
        onChange={setTab}
      />
      <Row style={{ minHeight: 36 }}>
        {tab === "notifications" && (
          <>
            <OptionCard
              label={t("routines:editor.notifyOnCompletion")}
              checked={notifications.onDone}
              onChange={(onDone) => change({ notifications: { ...notifications, onDone } })}
            />
            <OptionCard
              label={t("routines:editor.notifyOnFailure")}
              checked={notifications.onFail}
              onChange={(onFail) => change({ notifications: { ...notifications, onFail } })}
            />
          </>
        )}
        {tab === "behavior" && (
          <OptionCard
            label={t("routines:editor.catchUpOption")}
            title={t("routines:editor.catchUpTitle")}
            checked={behavior.catchUp}
            onChange={(catchUp) => change({ behavior: { ...behavior, catchUp } })}
          />
        )}
        {tab === "connectors" && (
          <Muted>
            {t(`routines:editor.${permission === "readonly" ? "permissionReadOnlyInfo" : "connectorsInfo"}`)}
          </Muted>
        )}
      </Row>
    </Stack>
  );
}
