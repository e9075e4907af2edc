/*
 * Shows one saved hook with a switch, a test, and edit and remove actions. The hook itself comes
 * from the parent, and the card keeps only the state of its own interactions: the removal prompt,
 * the last save error and the test. Switching and removing go through the hooks store, while
 * editing is handed to the parent.
 */
import { useState } from "react";
import type { Hook, HookScope } from "../../../contract";
import { getHostErrorMessage } from "../../core";
import { useTranslation } from "../../i18n";
import { Note, PencilIcon, PlayIcon, ToggleSwitch, TrashIcon, useCompactWidth } from "../../kit";
import { Confirm } from "../parts/Dialog";
import { Card, Line, Text } from "../parts/parts";
import parts from "../parts/parts.module.css";
import { COMPACT_CARD, ResponsiveActions } from "../parts/ResponsiveActions";
import { HookTestResult, useHookTest } from "./HookTestResult";
import { describeHook } from "./hookDraft";
import styles from "./hooks.module.css";
import { deleteHook, saveHook } from "./hooksStore";

interface HookCardProps {
  hook: Hook;
  /**
   * Tells the store which set of hooks to change, and also picks the card's tone.
   */
  scope: HookScope;
  project: string | undefined;
  onEdit(): void;
}

export function HookCard({ hook, scope, project, onEdit }: HookCardProps) {
  const { t } = useTranslation();
  const { ref, isCompact } = useCompactWidth(COMPACT_CARD);
  const [isRemoving, setRemoving] = useState(false);
  // Holds the failure of the last switch; the next successful save clears it.
  const [error, setError] = useState("");
  const test = useHookTest(project);
  const { enabled, action } = hook;
  // `||` rather than `??`, so that an empty name gets the substitute too. The result also labels
  // the group, the switch and the removal prompt.
  const name = hook.name || t("settings:hooks.card.unnamed");
  // The switch shows `hook.enabled` and not a local copy, so after a failed save it still shows
  // the old value, with the error in a note below. Saving sends the whole hook with only `enabled`
  // replaced.
  return (
    <Card ref={ref} tone={scope === "global" ? "user" : "project"} role="group" aria-label={name}>
      <Line>
        <ToggleSwitch
          checked={enabled}
          title={t(enabled ? "settings:hooks.card.enabledTitle" : "settings:hooks.card.disabledTitle")}
          aria-label={name}
          onChange={(enabled) =>
            saveHook(scope, { ...hook, enabled }, project).then(
              () => setError(""),
              (failure) => setError(t("settings:hooks.saveFailed", { error: getHostErrorMessage(failure) })),
            )
          }
        />
        <strong className={`${parts.grow} ${parts.cut} ${enabled ? "" : styles.off}`}>{name}</strong>
        <ResponsiveActions
          isCompact={isCompact}
          actions={[
            {
              id: "test",
              label: t(test.running ? "settings:hooks.test.running" : "settings:hooks.test.button"),
              icon: PlayIcon,
              disabled: test.running,
              // Tests the hook as it was passed in, whether or not it is enabled. The action is
              // disabled during a test, so a second one can't overlap it.
              onSelect: () => test.run(hook),
            },
            { id: "edit", label: t("settings:hooks.card.edit"), icon: PencilIcon, onSelect: onEdit },
            {
              id: "remove",
              label: t("settings:hooks.card.remove"),
              icon: TrashIcon,
              tone: "danger",
              separatorBefore: true,
              // Only opens the prompt; the deletion is the `run` that is given to `Confirm`.
              onSelect: () => setRemoving(true),
            },
          ]}
        />
      </Line>
      <div className={parts.group}>
        <Text>{describeHook(hook)}</Text>
        <div className={styles.snippet}>{action.type === "inject" ? action.context : action.command}</div>
      </div>
      {error && <Note>{error}</Note>}
      <HookTestResult test={test} />
      {isRemoving && (
        <Confirm
          title={name}
          label={t("settings:hooks.card.remove")}
          run={() => deleteHook(scope, hook.id, project)}
          onClose={() => setRemoving(false)}
        >
          {t("settings:hooks.card.deleteConfirm", { name })}
        </Confirm>
      )}
    </Card>
  );
}
