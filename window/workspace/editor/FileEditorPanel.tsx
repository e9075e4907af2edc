/*
 * Shows one file in a pane and decides from its path, its loading state and the chosen view mode
 * which view is visible: the editor, the markdown preview, the picture or video, or a notice. The
 * editor's element stays in place and is merely hidden, while the others come and go. Switching
 * between text and preview first records the user's place and then changes the mode, so the next
 * view can begin there. Header, notice bar and status line are drawn around the view from the same
 * state.
 */
import type { editor } from "monaco-editor";
import { useEffect, useRef, useState } from "react";
import { useTabStore } from "../../chat";
import { useCurrentProjectPath } from "../../core";
import { type FileViewMode, getFileViewMode, planTabHeaderAction, setFileViewMode } from "../../engine";
import { isInlineMediaFile, isMarkdownFile, mediaKindOf, setPendingReveal, toShownPath } from "../../files";
import { useTranslation } from "../../i18n";
import { FileTypeIcon, Segmented } from "../../kit";
import { ClosedFileNotice } from "./ClosedFileNotice";
import styles from "./FileEditorPanel.module.css";
import { FileNoticeBar } from "./FileNoticeBar";
import { MarkdownPreview } from "./MarkdownPreview";
import { type ImageMode, MediaView } from "./MediaView";
import { textOf } from "./openFiles/fileTexts";
import { placeShown, rememberScroll } from "./previewScroll";
import { focusShownEditor, placeInEditor } from "./shownEditors";
import { useCodeEditor } from "./useCodeEditor";
import { useOpenFile } from "./useOpenFile";
import { useSaveShortcut } from "./useSaveShortcut";

interface FileEditorPanelProps {
  /** null while the pane shows another kind of tab */
  path: string | null;
  paneId: string;
}

/** One file: its text to edit, its rendered markdown, or its picture or video. */
export function FileEditorPanel({ path, paneId }: FileEditorPanelProps) {
  const { t } = useTranslation();
  const projectPath = useCurrentProjectPath();
  const { file, state } = useOpenFile(path, projectPath);
  const [viewMode, setViewMode] = useViewMode(path);
  const [imageMode, setImageMode] = useImageMode(path);
  const element = useRef<HTMLDivElement>(null);
  const noticeBar = useRef<HTMLDivElement>(null);
  const page = useRef<HTMLDivElement>(null);

  const isMedia = path !== null && isInlineMediaFile(path);
  // In these two stages there's no text to show, so the notice takes the place of both the editor
  // and the preview.
  const isClosed = state?.stage === "tooLarge" || state?.stage === "unreadable";
  const hasPreview = path !== null && isMarkdownFile(path) && !isClosed;
  // The stored mode can still be "preview" for a file that has none now, so the mode alone doesn't
  // decide.
  const isPreview = hasPreview && viewMode === "preview";
  // Also true while `path` is null, so the editor's element isn't hidden then.
  const isOnScreen = !isMedia && !isClosed && !isPreview;
  const isReadOnly = state?.notice?.kind === "notText" || state?.notice?.kind === "attachedCopy";
  // An empty preview would take no keys.
  const isEmpty = file?.model?.getValueLength() === 0;
  // Runs after every render, since the text's length isn't React state that could be listed as a
  // dependency. A file without a model gives undefined, not 0, so one that is still loading isn't
  // taken for empty. Once the mode is "edit", the condition fails and the effect rests.
  useEffect(() => {
    if (isPreview && isEmpty) setViewMode("edit");
  });
  // While the text is edited, its preview stays as it was, since drawing a long text again takes seconds.
  const preview = useRef<{ path: string; text: string } | null>(null);
  // Set during the render so that the preview below gets it in the same pass. While the preview is
  // shown, each render takes the current text. In edit mode the old text is kept for the same
  // path, and another path clears it, so one file's text can't appear under another's name.
  if (isPreview && file?.model) preview.current = { path, text: textOf(file.model) };
  else if (isPreview || preview.current?.path !== path) preview.current = null;
  useCodeEditor({ element, file, paneId, isReadOnly, isOnScreen });
  useSaveShortcut(paneId, file, noticeBar);

  return (
    <section className={`monaco-wrapper ${styles.panel}`}>
      {path && (
        <header className={styles.header}>
          <FileTypeIcon name={path} />
          <FileName path={toShownPath(projectPath, path)} />
          <PlanAction path={path} />
          {hasPreview && (
            <Segmented
              label={t("fileBrowser:editor.viewMode")}
              value={viewMode}
              options={[
                { id: "edit", label: t("common:buttons.edit") },
                { id: "preview", label: t("fileBrowser:actions.preview") },
              ]}
              onChange={(mode) => {
                // The click has taken the focus out of the text.
                if (mode === viewMode) return focusShownEditor(path);
                // This must come before the mode changes, while the view that the user is leaving
                // is still on screen to be measured. A null page means that the place is read from
                // the editor.
                if (file?.model) takePlaceAlong(path, file.model, isPreview ? page.current : null);
                setViewMode(mode);
              }}
            />
          )}
          {isMedia && mediaKindOf(path) === "image" && (
            <Segmented
              label={t("fileBrowser:editor.viewMode")}
              value={imageMode}
              options={[
                { id: "fit", label: t("fileBrowser:imageMode.fit") },
                { id: "actual", label: t("fileBrowser:imageMode.actual") },
              ]}
              onChange={setImageMode}
            />
          )}
        </header>
      )}
      {file && state?.notice && <FileNoticeBar bar={noticeBar} file={file} notice={state.notice} />}
      <div className={styles.body}>
        <div
          ref={element}
          // The editor's menus are placed beside it, and get their colours from this class.
          className={`monaco-component ${styles.editor}`}
          hidden={!isOnScreen}
        />
        {preview.current && (
          <MarkdownPreview key={path} {...preview.current} isShown={isPreview} page={page} />
        )}
        {file && isClosed && <ClosedFileNotice file={file} state={state} />}
        {path && isMedia && <MediaView key={path} path={path} mode={imageMode} />}
      </div>
      {state && !isClosed && (
        <div className={styles.status} role="status">
          {state.stage === "saving"
            ? t("common:status.saving")
            : state.edits !== "none"
              ? t("fileBrowser:editor.unsavedChanges")
              : state.notice?.kind !== "deleted" && t("fileBrowser:editor.allChangesSaved")}
        </div>
      )}
    </section>
  );
}

/** Lets the next view of the text begin where the user is in this one. `page` is the preview, if that is shown. */
function takePlaceAlong(path: string, model: editor.ITextModel, page: HTMLElement | null): void {
  // Both views give the place as an offset in the text, which makes it usable in the other one.
  const at = page ? placeShown(path, page, textOf(model)) : placeInEditor(path);
  if (at === undefined) return;
  // Coming from the editor, the offset is kept as the scroll place for this path. Coming from the
  // preview, the place is handed over as a pending reveal instead.
  if (!page) return rememberScroll(path, { at });
  const { lineNumber, column } = model.getPositionAt(at);
  setPendingReveal(path, {
    line: lineNumber,
    match: { text: "", column: column - 1 },
    isOfPreview: true,
  });
}

/** In a narrow pane, the folder is shortened before the file's name. */
function FileName({ path }: { path: string }) {
  // For "src/a.ts" this is 4, which gives "src/" and "a.ts". Without a slash, -1 + 1 is 0, so the
  // folder is empty and the name is the whole path.
  const nameStart = path.lastIndexOf("/") + 1;
  return (
    <span className={styles.path} title={path}>
      <span className={styles.folder}>{path.slice(0, nameStart)}</span>
      <span className={styles.name}>{path.slice(nameStart)}</span>
    </span>
  );
}

/**
 * The action needs a tab, not just a path, so the first file tab with this path is looked up in
 * the store. Without one, nothing is drawn.
 */
function PlanAction({ path }: { path: string }) {
  const tab = useTabStore(({ tabs }) =>
    tabs.find(({ type, filePath }) => type === "file" && filePath === path),
  );
  return tab ? planTabHeaderAction({ tab }) : null;
}

/** A newly opened picture is always fitted into the view first. */
function useImageMode(path: string | null): [ImageMode, (mode: ImageMode) => void] {
  const [mode, setMode] = useState<ImageMode>("fit");
  const [shownPath, setShownPath] = useState(path);
  // Setting state during the render makes React render again before it draws the children, so a
  // new picture doesn't appear in the old mode first. An effect would be too late for that.
  // Storing the new path makes the condition false in the next pass, which ends the repetition.
  if (path !== shownPath) {
    setShownPath(path);
    setMode("fit");
  }
  return [mode, setMode];
}

/**
 * The mode is kept outside React, by path, so it outlasts this component. React doesn't notice a
 * change there, which is why the setter also asks for a redraw.
 */
function useViewMode(path: string | null): [FileViewMode, (mode: FileViewMode) => void] {
  const [, redraw] = useState({});
  return [
    getFileViewMode(path),
    (mode) => {
      if (path) setFileViewMode(path, mode);
      // A new object differs from the last one even though both are empty, so React does render
      // again.
      redraw({});
    },
  ];
}
