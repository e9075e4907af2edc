import { showNotice } from "../../bridge";
import { i18n } from "../../i18n";

let remove = () => {};

/** Says so over the window, whatever that shows; null takes it back. */
export function tellProjectGone(folder: string | null): void {
  remove();
  if (!folder) return;
  const text = i18n.t("fileBrowser:errors.projectGone", { folder });
  remove = showNotice({ text, action: { label: i18n.t("common:buttons.ok"), run: () => remove() } });
}
