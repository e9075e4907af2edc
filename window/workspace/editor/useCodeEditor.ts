/*
 * Gives a pane a single Monaco editor that moves from file to file by swapping its model. The
 * editor is loaded when a file is first on screen, and then an effect attaches the file's model,
 * restores its view and saves that view again on the way out. Until both editor and model exist, a
 * temporary text field collects typing, which is passed on once they do. The effects share the
 * editor through state, and their order in the code matters.
 */
import type { editor } from "monaco-editor";
import { type RefObject, useEffect, useRef, useState } from "react";
import { useTabStoreContext } from "../../chat";
import { usePaneLayoutStore } from "../../core";
import { i18n } from "../../i18n";
import { isUserWriting, loadCodeEditor, useStrayLetters } from "../../kit";
import { addToPreviousChat } from "./addToPreviousChat";
import { CODE_EDITOR_OPTIONS, optionsFor } from "./codeEditorOptions";
import { copyWithReference } from "./copyWithReference";
import { keepPlace, placeIn } from "./editorPlaces";
import { indentAsConfigured } from "./indentation";
import type { OpenFile } from "./openFiles/OpenFile";
import { openLinkedFiles } from "./openLinkedFiles";
import { noteShownEditor } from "./shownEditors";
import { typeOverCommentEnd } from "./typeOverCommentEnd";

interface CodeEditorPlace {
  element: RefObject<HTMLElement | null>;
  file: OpenFile | null;
  paneId: string;
  isReadOnly: boolean;
  /** false while something else is shown in place of the editor */
  isOnScreen: boolean;
}

/**
 * Reads the store at the moment of the call instead of subscribing, so switching panes doesn't by
 * itself run the effects that ask this.
 */
const mayTakeFocus = (paneId: string): boolean =>
  !isUserWriting() && usePaneLayoutStore.getState().activePaneId === paneId;

/** Creates one code editor in the element, for all files that the pane shows. */
export function useCodeEditor({ element, file, paneId, isReadOnly, isOnScreen }: CodeEditorPlace): void {
  const [codeEditor, setCodeEditor] = useState<editor.IStandaloneCodeEditor | null>(null);
  const isNeeded = file !== null && isOnScreen;
  const model = file?.model ?? null;

  const tabs = useTabStoreContext();
  // Goes from false to true once and never back. Hiding the editor or closing the file therefore
  // only detaches the model, and the editor itself is kept for the next file. The check before
  // setting it ends the extra render after one round.
  const [wasNeeded, setNeeded] = useState(false);
  if (isNeeded && !wasNeeded) setNeeded(true);

  useEffect(() => {
    if (!codeEditor || !model || !file || !isOnScreen) return;
    codeEditor.layout();
    codeEditor.updateOptions(optionsFor(model));
    codeEditor.setModel(model);
    void indentAsConfigured(model, file);
    // A view state belongs to the attached model, so this has to follow setModel. It also has to
    // come before noteShownEditor, which may jump to a requested place that restoring would
    // otherwise override.
    codeEditor.restoreViewState(placeIn(file.projectPath, file.path));
    const hide = noteShownEditor(file, codeEditor);
    const keep = () => keepPlace(file.projectPath, file.path, codeEditor.saveViewState());
    // Clean-ups of effects don't run when the window closes or reloads, so the place is saved here
    // too.
    window.addEventListener("pagehide", keep);
    return () => {
      window.removeEventListener("pagehide", keep);
      hide();
      // Has to happen before the model is detached, because without a model there is no view state
      // to save.
      if (!model.isDisposed()) keep();
      codeEditor.setModel(null);
    };
  }, [codeEditor, model, file, isOnScreen]);

  // This effect has to stay above the one that types: a file that isn't text would be damaged by saving what was typed.
  useEffect(() => codeEditor?.updateOptions({ readOnly: isReadOnly }), [codeEditor, isReadOnly]);

  // Until the text can be edited, a hidden field takes what the user types.
  const early = useRef<{ file: OpenFile; text: string } | null>(null);
  const isReady = codeEditor !== null && model !== null;
  // When the editor becomes ready, React runs this clean-up before the new effects of that render.
  // So if the user typed "ab" in the field, it is already in `early` when the next effect looks
  // there.
  useEffect(() => {
    if (!file || !isOnScreen || isReady || !mayTakeFocus(paneId)) return;
    const field = document.createElement("textarea");
    field.ariaLabel = file.path;
    field.style.cssText = "position: absolute; opacity: 0; pointer-events: none";
    element.current?.append(field);
    field.focus({ preventScroll: true });
    return () => {
      early.current = { file, text: field.value };
      field.remove();
    };
  }, [file, isOnScreen, isReady, element, paneId]);

  useEffect(() => {
    if (!codeEditor || !model || !isOnScreen) return;
    if (mayTakeFocus(paneId)) codeEditor.focus();
    // The file's model is read only now, as it may not have existed when typing began. Text meant
    // for another file doesn't match and is dropped.
    if (early.current?.text && early.current.file.model === model)
      codeEditor.trigger("keyboard", "type", { text: early.current.text });
    // Cleared even if nothing was typed in, so that a later run can't insert the same text again.
    early.current = null;
  }, [codeEditor, model, isOnScreen, paneId]);

  const isActivePane = usePaneLayoutStore(({ activePaneId }) => activePaneId === paneId);
  useStrayLetters(
    element,
    isActivePane &&
      isReady && {
        focus: () => codeEditor.focus(),
        hasBegun: () => file?.getState().edits !== "none",
        onlyAfterClick: true,
      },
  );

  // This effect has to stay below the first: clean-ups run in order, and the first still needs the editor.
  useEffect(() => {
    if (!wasNeeded) return;
    let created: editor.IStandaloneCodeEditor | undefined;
    let isOver = false;
    loadCodeEditor().then(
      (monaco) => {
        // Loading can finish after the clean-up has run. An editor created then would never be
        // disposed.
        if (isOver || !element.current) return;
        created = monaco.editor.create(element.current, CODE_EDITOR_OPTIONS);
        addToPreviousChat(created, tabs);
        copyWithReference(created);
        openLinkedFiles(monaco, created);
        typeOverCommentEnd(created);
        created.addAction({
          id: "vantre.format",
          label: i18n.t("settings:shortcuts.actions.format"),
          keybindings: [monaco.KeyMod.Shift | monaco.KeyMod.Alt | monaco.KeyCode.KeyF],
          run: (self) => self.getAction("editor.action.formatDocument")?.run(),
        });
        // No suggestion is chosen while one types, and Tab takes the first. The label shows nowhere.
        created.addAction({
          id: "vantre.takeFirstSuggestion",
          label: "",
          keybindings: [monaco.KeyCode.Tab],
          precondition: "suggestWidgetVisible && !suggestWidgetHasFocusedSuggestion && !inSnippetMode",
          run: (self) => {
            // Accepting needs a focused suggestion, and the precondition says there is none, so
            // the first one is selected beforehand.
            self.trigger("keyboard", "selectNextSuggestion", null);
            self.trigger("keyboard", "acceptSelectedSuggestion", null);
          },
        });
        setCodeEditor(created);
      },
      () => {},
    );
    return () => {
      isOver = true;
      created?.dispose();
      // Makes the other effects let go of the disposed editor, and wait for a new one if `tabs` or
      // `element` changed.
      setCodeEditor(null);
    };
  }, [wasNeeded, element, tabs]);
}
