import { type ReactElement, type ReactNode, useSyncExternalStore } from "react";
import { Trans as LibraryTrans } from "react-i18next";
import { i18n } from "./i18n";
import type { TextKey, Translate } from "./textKeys";

// `Translate` replaces the library's typed keys, which would cost a minute and gigabytes for each type check.

const translationNow = () => ({ t: i18n.getFixedT(i18n.language) as unknown as Translate });

let translation = translationNow();
const views = new Set<() => void>();

i18n.on("languageChanged", () => {
  translation = translationNow();
  for (const redraw of views) redraw();
});

function follow(redraw: () => void): () => void {
  views.add(redraw);
  return () => views.delete(redraw);
}

const current = () => translation;

/** All views share one `t`. The library's own hook would copy its whole instance for every view. */
export const useTranslation = (): { t: Translate } => useSyncExternalStore(follow, current, current);

interface TransProps {
  i18nKey: TextKey;
  count?: number;
  values?: Record<string, unknown>;
  components?: readonly ReactElement[] | Record<string, ReactElement>;
  children?: ReactNode;
}

/** A text that contains elements. */
export const Trans = LibraryTrans as unknown as (props: TransProps) => ReactNode;
