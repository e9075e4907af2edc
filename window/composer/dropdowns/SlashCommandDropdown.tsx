import type { SlashCommand } from "../../../contract";
import { themeColors } from "../../core";
import { type Translate, useTranslation } from "../../i18n";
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
          detail={wordsOf(command, t).description}
          {...selection}
        />
      ))}
      {matches.length === 0 && <p className={styles.none}>{t("chat:slashCommands.noMatchingCommands")}</p>}
    </Dropdown>
  );
}

/** The program's own commands speak the user's language, all others that of their authors. */
function wordsOf({ name, isShipped, description, argumentHint }: SlashCommand, t: Translate) {
  const told = (what: string, text = "") =>
    isShipped && text ? t(`chat:slashCommands.${what}.${name}`, text) : text;
  return { description: told("description", description), argument: told("argument", argumentHint) };
}

function CommandTitle(command: SlashCommand) {
  const { t } = useTranslation();
  const { name, type, source, manualOnly } = command;
  const { argument } = wordsOf(command, t);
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
      {argument && <span className={styles.argument}>{argument}</span>}
    </>
  );
}
