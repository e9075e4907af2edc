import { useEffect, useId, useMemo, useRef, useState } from "react";
import {
  DEFAULT_TRIGGER_TIME,
  type ProjectBranches,
  type Routine,
  type RoutineWithTriggers,
} from "../../../contract";
import { keepOverReload, useCurrentProjectPath } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, ErrorText, PlusIcon, Row, TextInput } from "../../kit";
import { useAppsTranslation } from "../apps/useAppsTranslation";
import { BackLink, Card } from "../parts/parts";
import { useRoutinesStore } from "../stores/routinesStore";
import type { RoutineDraft } from "../stores/routinesView";
import { ConfigurationFields } from "./ConfigurationFields";
import styles from "./editor.module.css";
import { InstructionsField } from "./InstructionsField";
import { PlaceFields } from "./PlaceFields";
import { type FormFieldsProps, initialForm, inputOfForm, keyed, type RoutineForm } from "./routineForm";
import { TriggerEditorRow } from "./TriggerEditorRow";

interface RoutineEditorProps {
  existing: RoutineWithTriggers | null;
  prefill?: RoutineDraft;
  onClose(): void;
  onSaved(routine: Routine): void;
}

/**
 * Changed forms that are neither saved nor cancelled. They're kept outside the component, so that they outlast a change
 * of view, and with `keepOverReload` a reload too.
 */
const unsaved: Map<string, RoutineForm> = new Map(keepOverReload("routineForms", () => [...unsaved]));

/** A project's branches: `listing` is undefined until they are loaded; `asked` is the promise to wait for. */
function useBranches(project: string) {
  const asked = useMemo(
    async (): Promise<ProjectBranches> =>
      project ? useRoutinesStore.getState().listBranches(project) : { branches: [], current: null },
    [project],
  );
  const [answer, setAnswer] = useState<{ to: typeof asked; listing: ProjectBranches }>();
  useEffect(() => {
    let isCurrent = true;
    void asked.then((listing) => isCurrent && setAnswer({ to: asked, listing }));
    return () => {
      isCurrent = false;
    };
  }, [asked]);
  return { asked, listing: answer?.to === asked ? answer.listing : undefined };
}

/** The editor of a routine. Nothing is stored until the user saves. */
export function RoutineEditor({ existing, prefill, onClose, onSaved }: RoutineEditorProps) {
  const { t } = useTranslation();
  const inMode = useAppsTranslation();
  const id = useId();
  const currentPath = useCurrentProjectPath() ?? "";
  const [begun] = useState(() => initialForm(existing, prefill ?? {}, currentPath));
  const [formKey] = useState(() => {
    // An empty form isn't needed while the user has left another new one unsaved.
    const left = !existing && !prefill && [...unsaved.keys()].findLast((key) => key.startsWith("[null,"));
    if (left) return left;
    // The key contains the stored routine. If that was changed elsewhere, the unsaved form isn't shown again.
    const key = JSON.stringify([existing?.routine.id, inputOfForm(begun, true)]);
    if (prefill?.isBegun && !unsaved.has(key)) unsaved.set(key, begun);
    return key;
  });
  const [form, setForm] = useState(() => unsaved.get(formKey) ?? begun);
  const [state, setState] = useState<"editing" | "nameMissing" | "saving" | "failed">("editing");
  const isSaving = useRef(false);
  const nameField = useRef<HTMLInputElement>(null);
  const { asked, listing } = useBranches(form.project || currentPath);
  // A routine with a worktree keeps it even if no branches are found: git may only be unable to read them
  // now.
  const keepsWorktree =
    existing?.routine.use_worktree === 1 && form.project === (existing.routine.target_project ?? "");
  function change(fields: Partial<RoutineForm>) {
    const changed = { ...(unsaved.get(formKey) ?? form), ...fields };
    unsaved.set(formKey, changed);
    setForm(changed);
  }
  function discard() {
    unsaved.delete(formKey);
    onClose();
  }
  useEffect(() => nameField.current?.focus(), []);

  async function save() {
    if (isSaving.current) return;
    if (!form.name.trim()) {
      setState("nameMissing");
      return nameField.current?.focus();
    }
    isSaving.current = true;
    setState("saving");
    // Waits for the branches, because a worktree needs one. Without the wait, the routine could lose its worktree and
    // run in the user's own checkout.
    const input = inputOfForm(form, keepsWorktree || (await asked).branches.length > 0);
    const { createRoutine, updateRoutine } = useRoutinesStore.getState();
    const saved = await (existing ? updateRoutine(existing.routine.id, input) : createRoutine(input));
    isSaving.current = false;
    setState(saved ? "editing" : "failed");
    if (!saved) return;
    unsaved.delete(formKey);
    onSaved(saved);
  }

  return (
    <div className={styles.editor}>
      <BackLink data-testid="routine-editor-back" onClick={onClose}>
        {t("routines:editor.back")}
      </BackLink>
      <h2>{t(existing ? "routines:editor.editTitle" : "routines:editor.newTitle")}</h2>
      <div className={styles.field}>
        <label className={styles.caption} htmlFor={`${id}-name`}>
          {t("routines:editor.nameLabel")}
        </label>
        <TextInput
          ref={nameField}
          id={`${id}-name`}
          aria-invalid={state === "nameMissing"}
          placeholder={inMode("routines:editor.namePlaceholder")}
          value={form.name}
          onChange={({ target }) => {
            change({ name: target.value });
            if (state === "nameMissing") setState("editing");
          }}
        />
        {state === "nameMissing" && <ErrorText>{t("routines:editor.nameRequired")}</ErrorText>}
      </div>
      <div className={styles.field}>
        <label className={styles.caption} htmlFor={`${id}-description`}>
          {t("routines:editor.descriptionLabel")}
        </label>
        <TextInput
          id={`${id}-description`}
          placeholder={t("routines:editor.descriptionPlaceholder")}
          value={form.description}
          onChange={({ target }) => change({ description: target.value })}
        />
      </div>
      <InstructionsField form={form} change={change} />
      <PlaceFields form={form} change={change} listing={listing} keepsWorktree={keepsWorktree} />
      <Triggers form={form} change={change} />
      <ConfigurationFields form={form} change={change} />
      {state === "failed" && <SaveFailure />}
      <Row>
        <Button variant="primary" className={styles.tall} busy={state === "saving"} onClick={save}>
          {t(existing ? "routines:editor.saveChanges" : "routines:editor.createRoutine")}
        </Button>
        <Button variant="quiet" className={styles.tall} onClick={discard}>
          {t("routines:editor.cancel")}
        </Button>
      </Row>
    </div>
  );
}

/** Shows the host's reason, such as an invalid time. */
function SaveFailure() {
  const { t } = useTranslation();
  const reason = useRoutinesStore(({ error }) => error);
  return <ErrorText>{[t("routines:editor.saveFailed"), reason].filter(Boolean).join(": ")}</ErrorText>;
}

function Triggers({ form: { triggers }, change }: FormFieldsProps) {
  const { t } = useTranslation();
  const add = () =>
    change({ triggers: [...triggers, keyed({ kind: "daily", params: { time: DEFAULT_TRIGGER_TIME } })] });
  return (
    <Card>
      {triggers.map(({ key, row }, index) => (
        <TriggerEditorRow
          key={key}
          value={row}
          index={index}
          canRemove={triggers.length > 1}
          onChange={(changed) => change({ triggers: triggers.with(index, { key, row: changed }) })}
          onRemove={() => change({ triggers: triggers.toSpliced(index, 1) })}
        />
      ))}
      <Row>
        <Button onClick={add}>
          <PlusIcon size={14} />
          {t("routines:editor.addAnotherTrigger")}
        </Button>
      </Row>
    </Card>
  );
}
