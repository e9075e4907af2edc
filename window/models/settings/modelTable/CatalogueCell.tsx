/*
 * Draws one table cell for a model whose values can't be edited. The column id picks the form:
 * text, rating dots, a check mark or a token count. Ratings come from the rating functions, with
 * the cost placed on the price scale that the table passes in. The exact prices and token limits
 * go into tooltips.
 */
import type { ProviderModel } from "../../../../contract";
import { formatTokenCount, localizeModelTier } from "../../../catalogue";
import { useTranslation } from "../../../i18n";
import { CheckIcon } from "../../../kit";
import styles from "./CatalogueCell.module.css";
import type { Column } from "./columns";
import type { ModelRowProps } from "./ModelCells";
import { RatingsDisplay } from "./RatingsDisplay";
import { costRating, intelligenceRating } from "./ratings";

interface CellProps extends ModelRowProps {
  column: Column["id"];
}

/** One read-only value of a model that the catalogue describes. */
export function CatalogueCell({ column, providerName, model, scale }: CellProps) {
  const { t } = useTranslation();
  switch (column) {
    case "name":
      return <span title={model.name}>{localizeModelTier(model.displayName || model.name)}</span>;
    case "intelligence":
      return <RatingsDisplay rating={intelligenceRating(model)} order="ascending" />;
    case "cost":
      // The free label takes precedence over the rating, so the prices of such a model aren't
      // shown.
      return isFree(providerName, model) ? (
        <span title={t("settings:models.ratings.tooltip.freeNoCost")}>
          {t("settings:models.ratings.label.free")}
        </span>
      ) : (
        <span title={describePrices(model)}>
          <RatingsDisplay rating={costRating(model, scale)} order="descending" />
        </span>
      );
    case "reasoning":
      return model.supportsReasoningEffort ? (
        <span
          role="img"
          title={t("settings:models.table.tooltip.reasoningAvailable")}
          aria-label={t("settings:models.table.tooltip.reasoningAvailable")}
          className={styles.yes}
        >
          <CheckIcon />
        </span>
      ) : null;
    case "context":
      return <span title={describeBudget(model)}>{formatTokenCount(model.max_tokens ?? 0)}</span>;
    // Columns that belong to editable tables, such as "temperature", have no read-only form.
    default:
      return null;
  }
}

/**
 * Goes by names and not by prices: the provider is called "local" in upper or lower case, or the
 * model's name contains it, as in "my-local-7b".
 */
const isFree = (providerName: string, model: ProviderModel): boolean =>
  providerName.toLowerCase() === "local" || model.name.toLowerCase().includes("local");

const lines = (...parts: (string | false)[]): string => parts.filter(Boolean).join("\n");

/**
 * A price of 0 is still listed, because only undefined is left out. With neither price known, the
 * text is empty.
 */
const describePrices = ({ input_cpm, output_cpm }: ProviderModel): string =>
  lines(
    input_cpm !== undefined && `INPUT - ${input_cpm}cpm `,
    output_cpm !== undefined && `OUTPUT - ${output_cpm}cpm`,
  );

/**
 * Unlike a price, a limit of 0 is treated as missing and gets no line.
 */
const describeBudget = ({ max_tokens = 0, max_completion_tokens = 0 }: ProviderModel): string =>
  lines(
    max_tokens > 0 && `MAX TOTAL - ${formatTokenCount(max_tokens)}`,
    max_completion_tokens > 0 && `MAX OUTPUT - ${formatTokenCount(max_completion_tokens)}`,
  );
