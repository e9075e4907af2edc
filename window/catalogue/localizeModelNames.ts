import type { ModelProvider } from "../../contract";
import { i18n } from "../i18n";

const SIZES = ["XLarge", "Large", "Medium", "Small"] as const;

/** A hosted model's size word in the language of the interface; any other name as it is. */
export function localizeModelTier(name: string | null | undefined): string {
  const size = SIZES.find((word) => word === name);
  return size ? i18n.t(`common:modelTier.${size}`) : (name ?? "");
}

const HOSTED_NAME = /^(Vantre(?:\s+\([^)]*\))?(?:\s+·)?)\s+(XLarge|Large|Medium|Small)$/;

/** Translates the size word at the end of a hosted model's full name, or one that stands alone. */
export function localizeModelDisplayName(name: string | null | undefined): string {
  const [, beginning, size] = HOSTED_NAME.exec(name ?? "") ?? [];
  return size ? `${beginning} ${localizeModelTier(size)}` : localizeModelTier(name);
}

/** The user's own server is called by a word, and every other provider by its name. */
export const localizeProviderName = ({ name, isLocal, isPredefined }: ModelProvider): string =>
  isLocal && isPredefined ? i18n.t("settings:providers.providers.local") : name;
