/*
 * Shows one benchmark instance as a card with a checkbox, badges and an optional details section.
 * It holds no state: selection and expansion come in as props, and clicks are only reported back
 * through the callbacks.
 */
import type { PreparationProgress, SweBenchInstance } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Badge, Button, ChevronDownIcon, ChevronRightIcon } from "../../kit";
import shared from "../benchmarks.module.css";
import { ProgressTrack } from "../parts";
import styles from "./swebench.module.css";

interface Props {
  instance: SweBenchInstance;
  selected: boolean;
  expanded: boolean;
  /**
   * Present only while the instance is being prepared. Its progress is shown whether or not the
   * card is expanded.
   */
  preparation?: PreparationProgress;
  onSelect(): void;
  onExpand(): void;
}

/**
 * Shows the first value and how many more there are, with the full list as the title: three values
 * "a", "b", "c" give "a +2". A missing or empty list renders nothing.
 */
const ListBadge = ({ values = [] }: { values?: string[] }) =>
  values.length > 0 && (
    <Badge title={values.join(", ")}>
      {values[0]}
      {values.length > 1 && ` +${values.length - 1}`}
    </Badge>
  );

/**
 * The label wraps the checkbox, the name and the badges, so a click on any of them changes the
 * selection. The expand button stays outside it, or expanding would select the instance as well.
 */
export function SweBenchInstanceCard({
  instance,
  selected,
  expanded,
  preparation,
  onSelect,
  onExpand,
}: Props) {
  const { t } = useTranslation();
  // The statement is cut only for display: 501 characters become the first 500 and "...", while
  // exactly 500 stay whole.
  const { instance_id, problem_statement: statement } = instance;
  return (
    <div className={styles.card} data-selected={selected}>
      <div className={styles.header}>
        <label>
          <input type="checkbox" aria-label={instance_id} checked={selected} onChange={onSelect} />
          <span className={shared.grows}>
            <code className={shared.cut} title={instance_id}>
              {instance_id}
            </code>
            <span className={shared.note}>{instance.repo}</span>
          </span>
          {instance.language && <Badge tone="info">{instance.language}</Badge>}
          <ListBadge values={instance.issue_specificities} />
          <ListBadge values={instance.issue_categories} />
        </label>
        <Button
          variant="quiet"
          aria-label={t("settings:benchmark.showDetails_2")}
          aria-expanded={expanded}
          onClick={onExpand}
        >
          {expanded ? <ChevronDownIcon size={14} /> : <ChevronRightIcon size={14} />}
        </Button>
      </div>
      {preparation && (
        <div className={styles.details}>
          {preparation.step}
          <ProgressTrack label={preparation.step} value={preparation.progress} active />
        </div>
      )}
      {expanded && (
        <div className={styles.details}>
          <strong>{t("settings:benchmark.problemStatementLabel")}</strong>
          <pre className={shared.log}>
            {statement.length > 500 ? `${statement.slice(0, 500)}...` : statement}
          </pre>
          <span>
            {t("settings:benchmark.baseCommitLabel")} <code>{instance.base_commit.slice(0, 12)}</code>
          </span>
          <span>
            {t("settings:benchmark.testsLabelPrefix")} {instance.fail_to_pass.length}{" "}
            {t("settings:benchmark.testsToFix")} {instance.pass_to_pass.length}{" "}
            {t("settings:benchmark.testsRegression")}
          </span>
        </div>
      )}
    </div>
  );
}
