import type { ModelProvider } from "../../contract";
import { i18n } from "../i18n";

const SIZES = ["XLarge", "Large", "Medium", "Small"] as const;

/** Vantre's hosted models are named by their size, such as "Large". Only these names are translated. */
export function localizeModelTier(name: string | null | undefined): string {
  const size = SIZES.find((word) => word === name);
  return size ? i18n.t(`common:modelTier.${size}`) : (name ?? "");
}

const HOSTED_NAME = /^(Vantre(?:\s+\([^)]*\))?(?:\s+·)?)\s+(XLarge|Large|Medium|Small)$/;

/** Translates the size in a hosted model's full name, such as "Vantre · Large", or in "Large" alone. */
export function localizeModelDisplayName(name: string | null | undefined): string {
  const [, beginning, size] = HOSTED_NAME.exec(name ?? "") ?? [];
  return size ? `${beginning} ${localizeModelTier(size)}` : localizeModelTier(name);
}

/** The predefined local provider has a translated name. Other providers keep their names. */
export const localizeProviderName = ({ name, isLocal, isPredefined }: ModelProvider): string =>
  isLocal && isPredefined ? i18n.t("settings:providers.providers.local") : name;
