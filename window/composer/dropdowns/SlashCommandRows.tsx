/*
 * Draws the slash command rows with a virtualizer, which gives each row a fixed place in a box as
 * tall as the whole list. Row heights are calculated from the command and never measured. Each row
 * gets its texts from the translations or the command itself, and a badge for its origin.
 */
import { defaultRangeExtractor, useVirtualizer } from "@tanstack/react-virtual";
import { useRef } from "react";
import type { SlashCommand } from "../../../contract";
import { themeColors } from "../../core";
import { type Translate, useTranslation } from "../../i18n";
import { Badge, DropdownRow } from "./Dropdown";
import styles from "./Dropdown.module.css";

interface SlashCommandRowsProps {
  matches: readonly { command: SlashCommand }[];
  selectedIndex: number;
  onSelectionChange(index: number): void;
  onSelect(index: number): void;
}

/**
 * These heights are set on the rows as they are, so they have to agree with the styles. A row with
 * a description is 30 + 18 = 48 pixels high, one without is 30.
 */
const TITLE_PX = 30;
const DETAIL_PX = 18;

/** Draws only the visible rows and the highlighted one, since some users have thousands of skills. */
export function SlashCommandRows({ matches, ...selection }: SlashCommandRowsProps) {
  const { t } = useTranslation();
  const { selectedIndex } = selection;
  const rows = useRef<HTMLDivElement>(null);
  const virtualizer = useVirtualizer({
    count: matches.length,
    // The direct parent is taken as the scrolling box, so an element placed between the two would
    // break the scrolling.
    getScrollElement: () => rows.current?.parentElement ?? null,
    estimateSize: (index) => TITLE_PX + (matches[index].command.description ? DETAIL_PX : 0),
    getItemKey: (index) => keyOf(matches[index].command),
    // Dropdown scrolls to the row with aria-selected, which must exist for that. If rows 0 to 20
    // are drawn and ArrowUp wraps from row 0 to row 499, row 499 is added. An index without a
    // match, such as -1, adds nothing.
    rangeExtractor: (range) => {
      const drawn = defaultRangeExtractor(range);
      return !matches[selectedIndex] || drawn.includes(selectedIndex) ? drawn : [...drawn, selectedIndex];
    },
    overscan: 8,
  });
  return (
    <div ref={rows} className={styles.rows} style={{ height: virtualizer.getTotalSize() }}>
      {virtualizer.getVirtualItems().map(({ key, index, start, size }) => {
        const { command } = matches[index];
        return (
          <div key={key} className={styles.place} style={{ top: start, height: size }}>
            <DropdownRow
              index={index}
              rowCount={matches.length}
              title={<CommandTitle {...command} />}
              detail={wordsOf(command, t).description}
              {...selection}
            />
          </div>
        );
      })}
    </div>
  );
}

/**
 * The path tells apart commands that share a type and a name. Without a path the key is like
 * "skill::name".
 */
const keyOf = ({ type, filePath = "", name }: SlashCommand) => `${type}:${filePath}:${name}`;

const { sourceBadge } = themeColors;

/** The badge that shows where a command comes from, by the command's type or else by its source. */
const SOURCES: Record<string, [text: string, colour: string]> = {
  mcp_prompt: ["MCP", sourceBadge.mcp],
  skill: ["Skill", sourceBadge.skill],
  claude: ["Claude", sourceBadge.claude],
  cursor: ["Cursor", sourceBadge.cursor],
  copilot: ["Copilot", sourceBadge.copilot],
  windsurf: ["Windsurf", sourceBadge.windsurf],
};

/** The texts of a command. Only those of the program's own commands are translated. */
function wordsOf({ name, isShipped, description, argumentHint }: SlashCommand, t: Translate) {
  // A missing text becomes an empty string and isn't looked up, so the row leaves out that part.
  const told = (what: string, text = "") =>
    isShipped && text ? t(`chat:slashCommands.${what}.${name}`, text) : text;
  return { description: told("description", description), argument: told("argument", argumentHint) };
}

function CommandTitle(command: SlashCommand) {
  const { t } = useTranslation();
  const { name, type, source, manualOnly } = command;
  const { argument } = wordsOf(command, t);
  // The type wins: a command of type "skill" with source "claude" gets the Skill badge. If neither
  // is in the table, the empty array leaves sourceName undefined and no badge is drawn.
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
