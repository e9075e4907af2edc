/*
 * Shows the files and resources that can be mentioned, grouped in sections but numbered as one
 * list. Dropdown moves the highlight by that number, and a choice by key or click is mapped back
 * to the item. The colour of a resource's badge comes from the MCP store, which is refreshed when
 * the list appears.
 */
import { useEffect } from "react";
import { themeColors } from "../../core";
import { fetchServers, useMCPStore } from "../../extensions";
import { useTranslation } from "../../i18n";
import { FileTypeIcon, FolderIcon, PlugIcon } from "../../kit";
import type { MentionItem, MentionSection } from "../mentions/useUnifiedMentions";
import { Badge, Dropdown, DropdownRow } from "./Dropdown";
import styles from "./Dropdown.module.css";

interface UnifiedMentionDropdownProps {
  isOpen: boolean;
  sections: readonly MentionSection[];
  selectedIndex: number;
  onSelectionChange(index: number): void;
  onSelect(item: MentionItem): void;
  onClose(): void;
}

/**
 * The list is mounted only while it has something to show. Otherwise no key listener exists and
 * the editor gets all keys. Each new mount also fetches the servers again.
 */
export const UnifiedMentionDropdown = ({ isOpen, ...props }: UnifiedMentionDropdownProps) =>
  isOpen && props.sections.length > 0 ? <MentionList {...props} /> : null;

/**
 * Needs an entry for each section id. The same id also picks the translated heading.
 */
const SECTION_ICONS = { files: FolderIcon, resources: PlugIcon };

function MentionList({ sections, onSelect, ...selection }: Omit<UnifiedMentionDropdownProps, "isOpen">) {
  const { t } = useTranslation();
  // Loads where each server is configured: the colours of the badges depend on it.
  useEffect(() => void fetchServers(), []);
  // Indexes run on across sections: after 3 files, the first resource has index 3. The rows find
  // their index with indexOf, which compares by identity, so this list must hold the same objects
  // as the sections.
  const items = sections.flatMap((section) => section.items);
  const select = (index: number) => onSelect(items[index]);
  return (
    <Dropdown
      label={t("chat:mention.suggestionsAriaLabel")}
      or={t("common:auth.dividerOr")}
      rowCount={items.length}
      onSelect={select}
      {...selection}
    >
      {sections.map((section) => {
        const SectionIcon = SECTION_ICONS[section.id];
        const label = t(`chat:mention.${section.id}`);
        return (
          // biome-ignore lint/a11y/useSemanticElements: a list box may contain groups, but no field sets
          <div key={section.id} role="group" aria-label={label}>
            <div className={styles.section} aria-hidden="true">
              <SectionIcon size={12} /> {label}
            </div>
            {section.items.map((item) => (
              <DropdownRow
                key={item.type === "file" ? item.data.path : `${item.data.serverName}::${item.data.uri}`}
                index={items.indexOf(item)}
                onSelect={select}
                title={item.type === "file" ? <FileTitle {...item.data} /> : <ResourceTitle {...item.data} />}
                detail={item.type === "file" ? item.data.relativePath : item.data.description}
                {...selection}
              />
            ))}
          </div>
        );
      })}
    </Dropdown>
  );
}

/**
 * The kind selects both the icon and the translated badge, while a file's icon depends on its
 * name.
 */
function FileTitle({ kind, displayName }: { kind: "file" | "folder"; displayName: string }) {
  const { t } = useTranslation();
  return (
    <>
      {kind === "folder" ? <FolderIcon size={16} /> : <FileTypeIcon name={displayName} size={16} />}
      <span className={styles.name}>{displayName}</span>
      <Badge>{t(`chat:mention.${kind}`)}</Badge>
    </>
  );
}

const { mcpScope } = themeColors;

function ResourceTitle({ name, serverName }: { name: string; serverName: string }) {
  const { t } = useTranslation();
  // Selects just the scope, so changes to other fields of the server don't draw the row again.
  // It's undefined while the server isn't in the store. The badge then has the project colour, as
  // it does for a scope without a colour of its own.
  const scope = useMCPStore(({ servers }) => servers[serverName]?.scope);
  return (
    <>
      <span className={styles.name}>{name}</span>
      <Badge
        colour={mcpScope[scope ?? "project"] ?? mcpScope.project}
        aria-label={t("chat:unifiedMentionDropdown.serverAriaLabel", { serverName })}
      >
        {serverName}
      </Badge>
    </>
  );
}
