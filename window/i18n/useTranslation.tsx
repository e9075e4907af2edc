import type { ReactElement, ReactNode } from "react";
import { Trans as LibraryTrans, useTranslation as useLibraryTranslation } from "react-i18next";
import type { TextKey, Translate } from "./textKeys";

// The library's own typed keys cost a minute and gigabytes for each check of a catalogue this large.

export function useTranslation(): { t: Translate } {
  return useLibraryTranslation() as unknown as { t: Translate };
}

interface TransProps {
  i18nKey: TextKey;
  count?: number;
  values?: Record<string, unknown>;
  components?: readonly ReactElement[] | Record<string, ReactElement>;
  children?: ReactNode;
}

/** A text with elements of its own inside. */
export const Trans = LibraryTrans as unknown as (props: TransProps) => ReactNode;
