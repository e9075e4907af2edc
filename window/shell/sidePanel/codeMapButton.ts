import { useTabActions } from "../../chat";
import { useTranslation } from "../../i18n";
import type { RailAction } from "./railEntry";

export function useCodeMapAction(): RailAction {
  const { t } = useTranslation();
  const { openSingletonTab } = useTabActions();
  return { onClick: () => openSingletonTab("graph", t("common:tabs.projectGraph")) };
}
