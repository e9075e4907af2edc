/*
 * Builds the choices for a routine's project and branch. Both lists begin with an entry of empty
 * value for the current project or branch, and both include the chosen value even if it is
 * otherwise unknown, so that the select can show it.
 */
import type { ProjectBranches } from "../../../contract";
import { i18n } from "../../i18n";
import { projectDisplayName } from "../texts/labels";
import type { SearchableSelectOption } from "./SearchableSelect";

export function buildProjectOptions(
  known: string[],
  currentPath: string | null,
  chosen: string,
): SearchableSelectOption[] {
  // The set drops duplicates and keeps the first position: an open "/b" with known "/a" and "/b"
  // gives "/b", "/a".
  const paths = new Set([currentPath ?? "", ...known, chosen].filter(Boolean));
  return [
    {
      value: "",
      label: i18n.t("routines:project.currentProject"),
      hint: i18n.t("routines:project.currentProjectHint"),
    },
    ...[...paths].map((path) => ({ value: path, label: projectDisplayName(path), hint: path })),
  ];
}

/** `listing` is undefined while the branches load. */
export function buildBranchOptions(
  listing: ProjectBranches | undefined,
  chosen: string,
): SearchableSelectOption[] {
  const { branches = [], current } = listing ?? {};
  // A listing that is still loading counts as a repository, so that the label doesn't briefly
  // claim there is none.
  const isRepository = !listing || branches.length > 0;
  const unnamed = i18n.t(isRepository ? "routines:editor.currentBranch" : "routines:editor.noGitRepository");
  const options: SearchableSelectOption[] = [
    {
      value: "",
      label:
        isRepository && current ? i18n.t("routines:editor.currentBranchNamed", { branch: current }) : unnamed,
    },
    ...branches.map((name) => ({
      value: name,
      label: name,
      badge: name === current ? i18n.t("routines:editor.badgeCurrent") : undefined,
    })),
  ];
  if (chosen && !branches.includes(chosen))
    options.push({
      value: chosen,
      label: chosen,
      badge: i18n.t("routines:editor.badgeMissing"),
      badgeTone: "error",
    });
  return options;
}
