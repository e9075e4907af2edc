import { i18n } from "../../i18n";

/** The stored name of a group while its real name is being generated. */
export const GROUP_NAME_PLACEHOLDER = "Naming...";

export const getDisplayGroupName = (name: string): string =>
  name === GROUP_NAME_PLACEHOLDER ? i18n.t("chat:tabs.groupNamePlaceholder") : name;

/** The text with which the rename field begins. */
export const getEditableGroupName = (name: string): string => (name === GROUP_NAME_PLACEHOLDER ? "" : name);

/** If the title mentions an issue, the issue becomes the group's name. */
export function deriveGroupNameFromTitle(title: string | null | undefined): string | null {
  const number = /\bissue\s*#?\s*(\d+)\b/i.exec(title ?? "")?.[1];
  return number ? `Issue #${number}` : null;
}
