import { useCallback } from "react";
import { useIsStudioMode } from "../../core";
import { type TextKey, useTranslation } from "../../i18n";

/** In the studio, uses the "…_studio" variant of a text if there is one. */
export function useAppsTranslation(): (key: TextKey, values?: Record<string, unknown>) => string {
  const { t } = useTranslation();
  const isStudio = useIsStudioMode();
  return useCallback(
    (key, values) => t(key, isStudio ? { context: "studio", ...values } : values),
    [t, isStudio],
  );
}
