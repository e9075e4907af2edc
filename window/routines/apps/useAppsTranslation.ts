import { useCallback } from "react";
import { useIsStudioMode } from "../../core";
import { type TextKey, useTranslation } from "../../i18n";

/** In the studio, texts that have a wording for it ("…_studio") use that. */
export function useAppsTranslation(): (key: TextKey, values?: Record<string, unknown>) => string {
  const { t } = useTranslation();
  const isStudio = useIsStudioMode();
  return useCallback(
    (key, values) => t(key, isStudio ? { context: "studio", ...values } : values),
    [t, isStudio],
  );
}
