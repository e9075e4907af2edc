import type { editor } from "monaco-editor";
import { CODE_EDITOR_THEME, designTokens, STICKY_BY_INDENTATION } from "../../kit";
import { isLargeText } from "./openFiles/fileTexts";

const BAR_PX = 4;

/** Texts in which a paragraph is one line. */
const PROSE = ["markdown", "plaintext", "restructuredtext"];

/** A large text is shown without whatever looks at all of it after each letter, or typing would hold the window. */
export const optionsFor = (model: editor.ITextModel): editor.IEditorOptions => {
  const isSmall = !isLargeText(model);
  const isProse = PROSE.includes(model.getLanguageId());
  return {
    wordWrap: isProse ? "on" : "off",
    // The editor frames letters that look like others, which are dashes and whole words of other scripts here.
    unicodeHighlight: { ambiguousCharacters: !isProse },
    folding: isSmall,
    stickyScroll: { ...STICKY_BY_INDENTATION, enabled: isSmall },
    occurrencesHighlight: isSmall ? "singleFile" : "off",
    selectionHighlight: isSmall,
    // Enter would take the word that the list proposes, and in prose it's meant as a new line.
    quickSuggestions: { other: !isProse, comments: false, strings: false },
  };
};

export const CODE_EDITOR_OPTIONS: editor.IStandaloneEditorConstructionOptions = {
  model: null,
  theme: CODE_EDITOR_THEME,
  fontSize: 11,
  fontWeight: "normal",
  fontFamily: designTokens.typography.fontFamilyMonospace,
  fontLigatures: false,
  minimap: { enabled: true },
  smoothScrolling: true,
  automaticLayout: true,
  scrollBeyondLastLine: false,
  renderValidationDecorations: "off",
  // After a whole word, which the list also proposes, Enter begins a new line.
  acceptSuggestionOnEnter: "smart",
  scrollbar: {
    vertical: "visible",
    horizontal: "visible",
    verticalScrollbarSize: BAR_PX,
    horizontalScrollbarSize: BAR_PX,
    verticalSliderSize: BAR_PX,
    horizontalSliderSize: BAR_PX,
    verticalHasArrows: false,
    horizontalHasArrows: false,
    useShadows: false,
  },
  overviewRulerBorder: false,
  overviewRulerLanes: 0,
  hideCursorInOverviewRuler: true,
  // The editor would ask whether to replace rare signs that end a line. Files keep them.
  unusualLineTerminators: "off",
  fixedOverflowWidgets: true,
};
