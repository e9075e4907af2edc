/*
 * Sums up a list of files in one pill: a single file goes by its name, any other number by a
 * translated count, and the tooltip names the paths.
 */
import { pathBaseName } from "../../files";
import { useTranslation } from "../../i18n";
import { MentionPill } from "./MentionPill";

/**
 * With 13 paths the tooltip shows the first 12 and then a line with an ellipsis.
 */
const MOST_NAMED = 12;

interface SelectedFilesPillProps {
  paths: readonly string[];
  badge?: string;
  onRemove?(): void;
}

/** The files whose whole contents are sent with a message. */
export function SelectedFilesPill({ paths, ...props }: SelectedFilesPillProps) {
  const { t } = useTranslation();
  const name = paths.length === 1 ? pathBaseName(paths[0]) : "";
  return (
    <MentionPill
      variant="file"
      label={name || t("chat:input.selectedFiles", { count: paths.length })}
      iconName={name}
      title={paths.slice(0, MOST_NAMED).join("\n") + (paths.length > MOST_NAMED ? "\n…" : "")}
      {...props}
    />
  );
}
