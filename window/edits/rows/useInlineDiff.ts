/*
 * Mounts a read-only Monaco diff editor in an element and reports the groups of changes that it
 * shows. One effect owns the editor and its two models and rebuilds them when the excerpt or the
 * file extension changes, while another passes a new word wrap to the live editor through `view`.
 * The editor's ranges go through `shownRanges` into `groupChanges`, first after a short delay and
 * then at each diff update.
 */
import type { editor } from "monaco-editor";
import { type RefObject, useEffect, useRef, useState } from "react";
import { COMMON_EDITOR_OPTIONS, loadCodeEditor } from "../../kit";
import { type DiffChangeGroup, groupChanges, type LineRange } from "./changeGroups";
import type { DiffExcerpt } from "./historicalTexts";

const LANGUAGES: Record<string, string> = {
  js: "javascript",
  jsx: "javascript",
  ts: "typescript",
  tsx: "typescript",
  py: "python",
  md: "markdown",
  json: "json",
  sh: "shell",
  java: "java",
  go: "go",
  rs: "rust",
};

/** The changes are first grouped after this time, since the editor computes them shortly after it's ready. */
const FIRST_GROUPING_MS = 100;

interface InlineDiff {
  excerpt: DiffExcerpt;
  fileExtension: string;
  isWrapping: boolean;
}

/** Shows a read-only diff in the element, and returns its groups of changes. */
export function useInlineDiff(
  element: RefObject<HTMLElement | null>,
  { excerpt, fileExtension, isWrapping }: InlineDiff,
): { isLoading: boolean; groups: DiffChangeGroup[] | undefined } {
  const view = useRef<editor.IStandaloneDiffEditor>(undefined);
  const [groups, setGroups] = useState<DiffChangeGroup[]>();
  const [isLoading, setLoading] = useState(true);
  const wordWrap = isWrapping ? "on" : "off";
  // Holds the latest wrapping for when an editor is created. Reading it from a ref keeps it out of
  // the first effect's dependencies, so toggling the wrap doesn't rebuild the editor.
  const firstWordWrap = useRef<"on" | "off">(wordWrap);

  useEffect(() => {
    let end: (() => void) | undefined;
    let isGone = false;
    void loadCodeEditor().then((monaco) => {
      // The effect may have been cleaned up while Monaco was loading. `end` wasn't set yet at that
      // time, so an editor created now would never be disposed.
      if (isGone || !element.current) return;
      const language = LANGUAGES[fileExtension] ?? "plaintext";
      const original = monaco.editor.createModel(excerpt.original, language);
      const modified = monaco.editor.createModel(excerpt.modified, language);
      const diff = monaco.editor.createDiffEditor(element.current, {
        ...OPTIONS,
        ignoreTrimWhitespace: false,
        wordWrap: firstWordWrap.current,
        diffWordWrap: firstWordWrap.current,
      });
      const numberLines = (view: editor.ICodeEditor, numbers: DiffExcerpt["originalNumbers"]) =>
        view.updateOptions({ lineNumbers: (line) => String(numbers[line - 1] ?? "") });
      numberLines(diff.getOriginalEditor(), excerpt.originalNumbers);
      numberLines(diff.getModifiedEditor(), excerpt.modifiedNumbers);
      diff.setModel({ original, modified });
      view.current = diff;
      setLoading(false);
      const group = () => setGroups(groupChanges(excerpt.original, excerpt.modified, shownRanges(diff)));
      const timer = setTimeout(group, FIRST_GROUPING_MS);
      const updates = diff.onDidUpdateDiff(group);
      // The timer and the listener stop first, so no grouping runs on a disposed editor. The
      // models are detached and then disposed one by one, because the editor doesn't dispose
      // models that it was given.
      end = () => {
        clearTimeout(timer);
        updates.dispose();
        view.current = undefined;
        diff.setModel(null);
        diff.dispose();
        original.dispose();
        modified.dispose();
      };
    });
    return () => {
      isGone = true;
      end?.();
    };
  }, [element, excerpt, fileExtension]);

  useEffect(() => {
    firstWordWrap.current = wordWrap;
    view.current?.updateOptions({ wordWrap, diffWordWrap: wordWrap });
  }, [wordWrap]);

  return { isLoading, groups };
}

const OPTIONS: editor.IStandaloneDiffEditorConstructionOptions = {
  ...COMMON_EDITOR_OPTIONS,
  readOnly: true,
  renderSideBySide: false,
  fontSize: 11,
  minimap: { enabled: false },
  renderOverviewRuler: false,
  overviewRulerLanes: 0,
  scrollBeyondLastLine: false,
  automaticLayout: true,
  renderLineHighlight: "line",
  renderWhitespace: "selection",
  scrollbar: {
    vertical: "visible",
    horizontal: "visible",
    verticalScrollbarSize: 8,
    horizontalScrollbarSize: 8,
    alwaysConsumeMouseWheel: false,
  },
};

function shownRanges(diff: editor.IStandaloneDiffEditor): LineRange[] {
  return (diff.getLineChanges() ?? []).map(({ modifiedStartLineNumber, modifiedEndLineNumber }) => {
    // For a pure deletion Monaco reports an end of 0 and the line before it as the start. Start 4
    // and end 0 become 4–4, and a deletion at the top, 0 and 0, becomes 1–1.
    const startLine = Math.max(1, modifiedStartLineNumber || modifiedEndLineNumber || 1);
    return { startLine, endLine: Math.max(startLine, modifiedEndLineNumber || startLine) };
  });
}
