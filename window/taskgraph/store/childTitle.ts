import { i18n } from "../../i18n";

export type ChildRole = "discovery" | "implementation" | "revision";

/** The title of the chat in which an agent works on a task. */
export const childTitle = (role: ChildRole, title: string, number = 1): string =>
  i18n.t(`chat:dag.childTitles.${role}`, { title, number });
