/*
 * Shows the slash commands that match, with a note if there are none. The keys in Dropdown and the
 * clicks in the rows both report an index, which is turned into a command here.
 */
import type { SlashCommand } from "../../../contract";
import { useTranslation } from "../../i18n";
import { lazyView } from "../../kit";
import { Dropdown } from "./Dropdown";
import styles from "./Dropdown.module.css";

interface SlashCommandDropdownProps {
  isOpen: boolean;
  matches: readonly { command: SlashCommand; score: number }[];
  selectedIndex: number;
  onSelectionChange(index: number): void;
  onSelect(command: SlashCommand): void;
  onClose(): void;
}

/** Loaded separately from the dropdown, which handles its keys even before the rows appear. */
const SlashCommandRows = lazyView(async () => (await import("./SlashCommandRows")).SlashCommandRows);

export function SlashCommandDropdown({ isOpen, matches, onSelect, ...selection }: SlashCommandDropdownProps) {
  const { t } = useTranslation();
  // Closing unmounts Dropdown, which removes its key listener from the window.
  if (!isOpen) return null;
  // The index must lie within matches. The key handler ensures this by checking it against
  // rowCount.
  const select = (index: number) => onSelect(matches[index].command);
  return (
    <Dropdown
      label={t("chat:empty.shortcuts")}
      or={t("fileBrowser:upload.or")}
      rowCount={matches.length}
      onSelect={select}
      {...selection}
    >
      <SlashCommandRows matches={matches} onSelect={select} {...selection} />
      {matches.length === 0 && <p className={styles.none}>{t("chat:slashCommands.noMatchingCommands")}</p>}
    </Dropdown>
  );
}
