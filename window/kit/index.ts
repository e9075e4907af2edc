/**
 * The controls, icons, dialogs and general hooks that all views share. Look here before making one.
 */

import "./designTokensCss";

export { Button, type ButtonProps } from "./Button";
export { ConfirmModal } from "./ConfirmModal";
export { cleanKey } from "./cleanKey";
export { CODE_EDITOR_THEME, loadCodeEditor } from "./codeEditor/loadCodeEditor";
export { copyText } from "./copyText";
export { designTokens } from "./designTokens";
export { FileTypeIcon } from "./FileTypeIcon";
export { useArmedAction } from "./hooks/useArmedAction";
export { useBorrowedFocus } from "./hooks/useBorrowedFocus";
export { useCapturedKeys } from "./hooks/useCapturedKeys";
export { useCompactWidth } from "./hooks/useCompactWidth";
export { useCopied } from "./hooks/useCopied";
export { useFieldFocus } from "./hooks/useFieldFocus";
export { useFollowBottom } from "./hooks/useFollowBottom";
export { useIsNearView } from "./hooks/useIsNearView";
export { useModalFocusTrap } from "./hooks/useModalFocusTrap";
export { useNow } from "./hooks/useNow";
export { prefersReducedMotion, usePrefersReducedMotion } from "./hooks/usePrefersReducedMotion";
export { usePresence } from "./hooks/usePresence";
export { useStableRecord } from "./hooks/useStableRecord";
export { useSubscribed } from "./hooks/useSubscribed";
export { useWindowEvent } from "./hooks/useWindowEvent";
export { IconButton } from "./IconButton";
export { IconStyle } from "./IconStyle";
export * from "./icons";
export { isCommitEnterKey } from "./isCommitEnterKey";
export * from "./layout";
export { type LazyView, lazyView } from "./lazyView";
export { Menu, type MenuItem } from "./Menu";
export { ModalButtons, ModalContent, ModalTitle } from "./ModalElements";
export { ModalPortal } from "./ModalPortal";
export { motionTokens } from "./motionTokens";
export { NumberField } from "./NumberField";
export { Popover } from "./Popover";
export { ProgressBar } from "./ProgressBar";
export type { SettingsPageProps } from "./pageProps";
export { RailBadge, RailDot } from "./RailBadge";
export { ResponsiveChoice } from "./ResponsiveChoice";

export { SearchBox } from "./SearchBox";
export { Segmented } from "./Segmented";
export { Select } from "./Select";
export { SettingsEditableField } from "./SettingsEditableField";
export { Spinner } from "./Spinner";
export { SwitchSetting } from "./SwitchSetting";
export { scrollIntoViewWithRetry } from "./scrollIntoViewWithRetry";
export { ResizableSplitPane } from "./splitPanes/ResizableSplitPane";
export { ResizableVerticalSplitPane } from "./splitPanes/ResizableVerticalSplitPane";
export { useDividerDrag } from "./splitPanes/useDividerDrag";
export { styledElement } from "./styledElement";
export { ToggleSwitch } from "./ToggleSwitch";
export { Tooltip } from "./Tooltip";
export { tidyRunErrorText } from "./tidyRunErrorText";
export { WarningDialog } from "./WarningDialog";
export { zIndexLayers } from "./zIndexLayers";
