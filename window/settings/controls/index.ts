export { Menu as SettingsMenu, type MenuItem as SettingsMenuItem } from "../../workspace/kit";
export { ConfirmModal } from "./ConfirmModal";
export * from "./layout";
export { ResponsiveChoice } from "./ResponsiveChoice";
export { radioGroupArrowNav } from "./radioGroupArrowNav";
export { type ChoiceOption, Segmented } from "./Segmented";
export { SwitchSetting } from "./SwitchSetting";
export { ToggleSwitch } from "./ToggleSwitch";
export { useCompactWidth } from "./useCompactWidth";
