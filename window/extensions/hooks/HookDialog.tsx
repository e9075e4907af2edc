/*
 * Edits a new or existing hook as a draft and saves it in the chosen scope. The trigger, condition
 * and action editors share one draft and send partial changes, which are merged here. Nothing
 * reaches the store until the user saves; a test converts the current draft to a hook and runs
 * that instead. The dialog closes itself only after a successful save.
 */
import { useState } from "react";
import type { Hook, HookScope } from "../../../contract";
import { getHostErrorMessage, useIsStudioMode } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, Muted, Note, PlayIcon, Select, TextInput, type Tone, toneStyle } from "../../kit";
import { Dialog } from "../parts/Dialog";
import { Field } from "../parts/parts";
import { HookActionEditor } from "./HookActionEditor";
import { HookTestResult, useHookTest } from "./HookTestResult";
import { HookConditions, HookEventPicker } from "./HookTrigger";
import { draftToHook, type HookDraft, isDraftValid } from "./hookDraft";
import styles from "./hooks.module.css";
import { deleteHook, saveHook } from "./hooksStore";

export interface EditedHook {
  draft: HookDraft;
  /**
   * The scope that the hook is in now, or the initial choice for a new one. `save` compares it
   * with the selected scope to notice a move.
   */
  scope: HookScope;
  /** undefined for a new hook */
  hook?: Hook;
}

interface HookDialogProps {
  edited: EditedHook;
  project: string | undefined;
  onClose(): void;
}

export function HookDialog({ edited, project, onClose }: HookDialogProps) {
  const { t } = useTranslation();
  const isStudio = useIsStudioMode();
  // `edited` only supplies the initial values. To edit another hook, the dialog must be mounted
  // anew, for example with a different `key`.
  const [draft, setDraft] = useState(edited.draft);
  const [scope, setScope] = useState(edited.scope);
  // Each update replaces the whole object: starting a save removes the old error, and a failure
  // ends the busy state.
  const [{ isSaving, error }, setState] = useState<{ isSaving?: boolean; error?: string }>({});
  const test = useHookTest(project);
  // Changes are merged into the draft of the current render, so an editor that changes several
  // fields at once must send them in one call.
  const editor = { draft, onChange: (fields: Partial<HookDraft>) => setDraft({ ...draft, ...fields }) };
  // A project hook can't be saved or tested without a project, however complete its draft is.
  const isValid = isDraftValid(draft) && (scope === "global" || project !== undefined);
  const scopeLabels = {
    global: t("settings:hooks.dialog.scopeGlobal"),
    project:
      t("settings:hooks.dialog.scopeProject") + (project ? "" : t("settings:hooks.dialog.scopeProjectNone")),
  };

  async function save() {
    // An existing hook is passed along as the base, and a new one starts enabled with a fresh id.
    const hook = draftToHook(draft, edited.hook ?? { id: crypto.randomUUID(), enabled: true });
    setState({ isSaving: true });
    try {
      // If the scope was changed, the hook is first saved in the new one, so that a failure doesn't lose it.
      await saveHook(scope, hook, project);
      // Runs only for a move, such as from global to project. It looks for the old copy by
      // `hook.id`, so the id must survive the conversion from the draft.
      if (edited.hook && scope !== edited.scope) await deleteHook(edited.scope, hook.id, project);
      onClose();
    } catch (failure) {
      setState({ error: t("settings:hooks.saveFailed", { error: getHostErrorMessage(failure) }) });
    }
  }

  const keyword = (word: "when" | "if" | "then", tone: Tone) => (
    <span className={styles.keyword} style={toneStyle(tone)}>
      {t(`settings:hooks.kw.${word}`)}
    </span>
  );

  // A test uses the unsaved draft, marked as enabled even if the stored hook is off, and a new
  // hook gets the id `preview`. During a test the button stays enabled but ignores clicks.
  // `showAtOnce` is defined outside the component so that its identity is stable: React then calls
  // it when the result appears, not on every render, which would scroll the dialog with each
  // keystroke. A new test removes the old result first, so its own result is scrolled to again.
  return (
    <Dialog
      title={t(edited.hook ? "settings:hooks.dialog.editTitle" : "settings:hooks.dialog.addTitle")}
      size="wide"
      onClose={onClose}
      footer={
        <>
          <Button
            className={styles.test}
            disabled={!isValid}
            aria-busy={test.running}
            onClick={() =>
              test.running ||
              test.run(draftToHook(draft, { id: edited.hook?.id ?? "preview", enabled: true }))
            }
          >
            <PlayIcon size={12} />
            {t(test.running ? "settings:hooks.test.running" : "settings:hooks.test.button")}
          </Button>
          <Button onClick={onClose}>{t("settings:hooks.dialog.cancel")}</Button>
          <Button variant="primary" disabled={!isValid} busy={isSaving} onClick={save}>
            {t(edited.hook ? "settings:hooks.dialog.save" : "settings:hooks.dialog.add")}
          </Button>
        </>
      }
    >
      {error && <Note>{error}</Note>}
      <div className={styles.sentence}>
        {keyword("when", "info")}
        <HookEventPicker {...editor} />
        {keyword("if", "warning")}
        <HookConditions {...editor} />
        {keyword("then", "accent")}
        <HookActionEditor {...editor} />
      </div>
      <div className={styles.columns}>
        <Field label={t("settings:hooks.dialog.scope")}>
          {isStudio ? (
            <Muted>{edited.hook ? scopeLabels[scope] : t("settings:hooks.dialog.studioScopeHint")}</Muted>
          ) : (
            <Select value={scope} onChange={({ target }) => setScope(target.value as HookScope)}>
              <option value="global">{scopeLabels.global}</option>
              <option value="project" disabled={!project}>
                {scopeLabels.project}
              </option>
            </Select>
          )}
        </Field>
        <Field label={t("settings:hooks.dialog.name")}>
          <TextInput
            placeholder={t("settings:hooks.dialog.namePlaceholder")}
            value={draft.name}
            onChange={({ target }) => editor.onChange({ name: target.value })}
          />
        </Field>
      </div>
      {!(isStudio && scope === "global") && <Muted>{t("settings:hooks.dialog.scopeHelp")}</Muted>}
      {(test.result || test.error) && (
        <div ref={showAtOnce}>
          <HookTestResult test={test} />
        </div>
      )}
    </Dialog>
  );
}

/** Scrolls to the test's result, which a long dialog would hide. */
const showAtOnce = (element: HTMLElement | null) => void element?.scrollIntoView({ block: "nearest" });
