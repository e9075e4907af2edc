/*
 * Explains why a file's changes couldn't be merged and ends with the advice to retry. What stands
 * between depends on the pairs: if there are some, the causes are listed under the hint to look at
 * the raw edits, with the numbers of the edits they concern. Without pairs, either the expected
 * markers are shown or the causes alone.
 */
import { useTranslation } from "../../i18n";
import { WarningIcon } from "../../kit";
import type { SearchReplaceError, SearchReplacePair } from "../searchReplace/types";
import styles from "./MergeErrorPanel.module.css";
import { BlockMergeErrorType, groupMergeErrors, mergeErrorMessage } from "./mergeErrors";

interface MergeErrorPanelProps {
  errors: readonly SearchReplaceError[];
  pairs: readonly SearchReplacePair[];
}

export function MergeErrorPanel({ errors, pairs }: MergeErrorPanelProps) {
  const { t } = useTranslation();
  const groups = groupMergeErrors(errors, pairs);
  // True only if no pair was found and the search failed for that reason. The paragraph about the
  // markers then replaces the list of causes, which would say less. With no pairs but other
  // errors, this is false and the causes are listed without edit numbers.
  const lacksPairs =
    !pairs.length && errors.some(({ errorType }) => errorType === BlockMergeErrorType.ADV_SEARCH_FAILED);
  return (
    <div className={styles.panel}>
      <p>
        <WarningIcon size={12} /> <strong>{t("chat:merge.errors.errorMergingChanges")}</strong>
      </p>
      {lacksPairs && (
        <p>
          {t("chat:merge.errors.noSearchReplacePairs")} <code>{"<<<<<<< SEARCH"}</code> <code>=======</code>{" "}
          <code>{"REPLACE >>>>>>>"}</code> {t("chat:merge.errors.markersSuffix")}
        </p>
      )}
      <p>{t("chat:merge.errors.encounteredError")}</p>
      <ul>
        {pairs.length > 0 && (
          <li>
            {t("chat:merge.errors.reviewRawEdits")}
            {groups.length > 0 && (
              <>
                {" "}
                {t("chat:merge.errors.causesListedBelow")}
                <ul>
                  {groups.map(({ type, pairNumbers }) => (
                    <li key={type}>
                      {mergeErrorMessage(type)}
                      {pairNumbers.length > 0 && (
                        <strong>
                          {" "}
                          {t("chat:streamBlock.editsWithThisError", { indexes: pairNumbers.join(", ") })}
                        </strong>
                      )}
                    </li>
                  ))}
                </ul>
              </>
            )}
          </li>
        )}
        {pairs.length === 0 &&
          !lacksPairs &&
          groups.map(({ type }) => <li key={type}>{mergeErrorMessage(type)}</li>)}
        <li>{t("chat:merge.errors.clickRetryPrompt")}</li>
      </ul>
      <hr />
    </div>
  );
}
