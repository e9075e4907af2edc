import type { editor } from "monaco-editor";
import { CODE_EDITOR_THEME, designTokens } from "../../kit";

const BAR_PX = 4;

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
  // Files keep their signs as they are, without a question.
  unusualLineTerminators: "off",
  fixedOverflowWidgets: true,
};
