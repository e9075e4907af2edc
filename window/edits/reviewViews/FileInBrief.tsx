import type { ReviewSnapshotEntry } from "../../../contract";
import { formatNumber, useTranslation } from "../../i18n";
import { statusOf } from "./describeEntry";
import styles from "./FileInBrief.module.css";

const KILOBYTES = { style: "unit", unit: "kilobyte" } as const;

/** Stands for the changes of a file whose content the review can't show, such as a letter. */
export function FileInBrief({ entry, size }: { entry: ReviewSnapshotEntry; size: number }) {
  const { t } = useTranslation();
  const kilobytes = formatNumber(Math.ceil(size / 1000), KILOBYTES);
  return <p className={styles.brief}>{`${t(statusOf(entry))}, ${kilobytes}`}</p>;
}
