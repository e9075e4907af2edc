import type { editor } from "monaco-editor";
import { COMMON_EDITOR_OPTIONS, designTokens } from "../../kit";
import { isLargeText } from "./openFiles/fileTexts";

const BAR_PX = 4;

/** Languages in which a paragraph is one line. */
const PROSE = ["markdown", "plaintext", "restructuredtext"];

/** In a large text, everything is off that would read the whole text after each letter and block the window. */
export const optionsFor = (model: editor.ITextModel): editor.IEditorOptions => {
  const isSmall = !isLargeText(model);
  const isProse = PROSE.includes(model.getLanguageId());
  return {
    wordWrap: isProse ? "on" : "off",
    folding: isSmall,
    occurrencesHighlight: isSmall ? "singleFile" : "off",
    selectionHighlight: isSmall,
    // Somebody who writes prose seldom looks for a word that the text already has.
    quickSuggestions: { other: !isProse, comments: false, strings: false },
    // The editor forgets which bracket it has closed itself if others change that line meanwhile, which in prose is a whole
    // paragraph. A letter then has two.
    autoClosingBrackets: isProse ? "never" : "languageDefined",
    autoClosingQuotes: isProse ? "never" : "languageDefined",
    // In prose, "#470" is a number and no colour.
    colorDecorators: !isProse,
  };
};

export const CODE_EDITOR_OPTIONS: editor.IStandaloneEditorConstructionOptions = {
  ...COMMON_EDITOR_OPTIONS,
  model: null,
  fontSize: 11,
  fontWeight: "normal",
  fontFamily: designTokens.typography.fontFamilyMonospace,
  fontLigatures: false,
  minimap: { enabled: true },
  smoothScrolling: true,
  automaticLayout: true,
  scrollBeyondLastLine: false,
  renderValidationDecorations: "off",
  // Enter takes only a suggestion that was chosen. At the end of a line it would else write a longer word in place of
  // the typed one, such as "password" for "pass".
  suggest: { selectionMode: "never" },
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
    // The bar would make the text higher once the editor has measured the lines, and the line numbers wouldn't follow.
    ignoreHorizontalScrollbarInContentHeight: true,
  },
  padding: { bottom: BAR_PX },
  overviewRulerBorder: false,
  overviewRulerLanes: 0,
  hideCursorInOverviewRuler: true,
  // The editor would ask whether to replace unusual line ends. Files keep them.
  unusualLineTerminators: "off",
  fixedOverflowWidgets: true,
};
