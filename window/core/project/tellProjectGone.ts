import { showNotice } from "../../bridge";
import { i18n } from "../../i18n";

let remove = () => {};

/** Shows a notice that a project can't be shown, and why. Null removes the notice. */
export function tellProjectMissing(text: string | null): void {
  remove();
  if (text)
    remove = showNotice({ text, actions: [{ label: i18n.t("common:buttons.ok"), run: () => remove() }] });
}

export const tellProjectGone = (folder: string | null): void =>
  tellProjectMissing(folder && i18n.t("fileBrowser:errors.projectGone", { folder }));
