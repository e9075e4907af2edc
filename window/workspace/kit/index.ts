import "./designTokensCss";

export { Button, type ButtonProps } from "./Button";
export { CODE_EDITOR_THEME, type CodeEditorModule, loadCodeEditor } from "./codeEditor/loadCodeEditor";
export { designTokens, monospaceFontCss, monospaceFontStyle } from "./designTokens";
export { IconButton } from "./IconButton";
export * from "./icons";
export { isCommitEnterKey } from "./isCommitEnterKey";
export { Menu, type MenuItem } from "./Menu";
export { ModalButton, ModalButtons, ModalContent, ModalOverlay, ModalTitle } from "./ModalElements";
export { ModalPortal } from "./ModalPortal";
export { Popover, type PopoverProps } from "./Popover";
export { Spinner } from "./Spinner";
export { styledElement } from "./styledElement";
export { Tooltip, type TooltipProps } from "./Tooltip";
export { tidyRunErrorText } from "./tidyRunErrorText";
export { useBorrowedFocus } from "./useBorrowedFocus";
export { useModalFocusTrap } from "./useModalFocusTrap";
export { zIndexLayers } from "./zIndexLayers";
