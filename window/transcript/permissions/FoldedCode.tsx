import type { ReactNode } from "react";
import { useTranslation } from "../../i18n";

/** For who wants to see it; the question can be answered without it. */
export function FoldedCode({ children }: { children: ReactNode }) {
  const { t } = useTranslation();
  return (
    <details>
      <summary>{t("chat:mermaid.actions.showCode")}</summary>
      {children}
    </details>
  );
}
