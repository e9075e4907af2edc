import type { SlashCommand } from "../../../contract";
import { themeColors } from "../../core";
import { useTranslation } from "../../i18n";
import { Badge, Dropdown, DropdownRow } from "./Dropdown";
import styles from "./Dropdown.module.css";

interface SlashCommandDropdownProps {
  isOpen: boolean;
  matches: readonly { command: SlashCommand; score: number }[];
  selectedIndex: number;
  onSelectionChange(index: number): void;
  onSelect(command: SlashCommand): void;
  onClose(): void;
}

const { sourceBadge } = themeColors;

/** Where a command comes from, by its type or else its source. */
const SOURCES: Record<string, [text: string, colour: string]> = {
  mcp_prompt: ["MCP", sourceBadge.mcp],
  skill: ["Skill", sourceBadge.skill],
  claude: ["Claude", sourceBadge.claude],
  cursor: ["Cursor", sourceBadge.cursor],
  copilot: ["Copilot", sourceBadge.copilot],
  windsurf: ["Windsurf", sourceBadge.windsurf],
};

export function SlashCommandDropdown({ isOpen, matches, onSelect, ...selection }: SlashCommandDropdownProps) {
  const { t } = useTranslation();
  if (!isOpen) return null;
  const select = (index: number) => onSelect(matches[index].command);
  return (
    <Dropdown
      label={t("chat:empty.shortcuts")}
      or={t("fileBrowser:upload.or")}
      rowCount={matches.length}
      onSelect={select}
      {...selection}
    >
      {matches.map(({ command }, index) => (
        <DropdownRow
          key={`${command.type}:${command.filePath ?? ""}:${command.name}`}
          index={index}
          onSelect={select}
          title={<CommandTitle {...command} />}
          detail={command.description}
          {...selection}
        />
      ))}
      {matches.length === 0 && <p className={styles.none}>{t("chat:slashCommands.noMatchingCommands")}</p>}
    </Dropdown>
  );
}

function CommandTitle({ name, type, source, manualOnly, argumentHint }: SlashCommand) {
  const { t } = useTranslation();
  const [sourceName, colour] = SOURCES[type] ?? SOURCES[source ?? ""] ?? [];
  return (
    <>
      <span className={styles.command}>/{name}</span>
      {sourceName && <Badge colour={colour}>{sourceName}</Badge>}
      {manualOnly && (
        <Badge
          colour={sourceBadge.mcp}
          title={t("chat:slashCommandDropdown.manualOnlyHint", { command: name })}
        >
          {t("settings:skills.manualBadge")}
        </Badge>
      )}
      {argumentHint && <span className={styles.argument}>{argumentHint}</span>}
    </>
  );
}
