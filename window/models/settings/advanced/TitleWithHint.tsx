/*
 * Shows a section heading with an info icon whose tooltip, opening downward, holds the longer
 * explanation.
 */
import { InfoIcon, SectionHeader, Tooltip } from "../../../kit";
import styles from "./TitleWithHint.module.css";

export const TitleWithHint = ({ title, hint }: { title: string; hint: string }) => (
  <SectionHeader className={styles.title}>
    {title}
    <Tooltip content={hint} direction="bottom">
      <InfoIcon size={14} />
    </Tooltip>
  </SectionHeader>
);
