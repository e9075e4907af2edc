import { i18n } from "../../i18n";

/** The stored name of a group whose name is still being made. */
export const GROUP_NAME_PLACEHOLDER = "Naming...";

export const getDisplayGroupName = (name: string): string =>
  name === GROUP_NAME_PLACEHOLDER ? i18n.t("chat:tabs.groupNamePlaceholder") : name;

/** What the rename field starts with. */
export const getEditableGroupName = (name: string): string => (name === GROUP_NAME_PLACEHOLDER ? "" : name);

/** The issue that a title names, as a group's name. */
export function deriveGroupNameFromTitle(title: string | null | undefined): string | null {
  const number = /\bissue\s*#?\s*(\d+)\b/i.exec(title ?? "")?.[1];
  return number ? `Issue #${number}` : null;
}
