import { useDbSettingsStore } from "../dbSettingsStore";

/** The definitions of the tables that the user selected, or "" if there are none. */
export function buildDbTablesString(
  dbStructure: Readonly<Record<string, string>>,
  selectedTables: Iterable<string>,
): string {
  const definitions = [...selectedTables]
    .filter((name) => Object.hasOwn(dbStructure, name))
    .map((name) => dbStructure[name].trimEnd());
  return definitions.length > 0 ? `${definitions.join("\n\n")}\n` : "";
}

export function describeSelectedTables(): string {
  const { dbStructure, selectedTables } = useDbSettingsStore.getState();
  return buildDbTablesString(dbStructure, selectedTables);
}
