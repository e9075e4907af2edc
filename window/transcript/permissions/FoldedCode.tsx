import type { ReactNode } from "react";
import { useTranslation } from "../../i18n";

/** Folded code, below a question that can be answered without reading it. */
export function FoldedCode({ children }: { children: ReactNode }) {
  const { t } = useTranslation();
  return (
    <details>
      <summary>{t("chat:mermaid.actions.showCode")}</summary>
      {children}
    </details>
  );
}
