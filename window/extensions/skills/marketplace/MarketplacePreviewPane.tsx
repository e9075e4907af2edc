/*
 * Shows the details of one marketplace skill: name, version, facts, declared tools and the text of
 * its SKILL.md. The text comes from disk for rows taken from the lockfile and from the registry
 * for the others. Its frontmatter is parsed here and takes precedence over what the installed copy
 * and the marketplace row say, so the header can change once the text arrives. The pane relies on
 * being mounted anew for each row.
 */
import { type ReactNode, useEffect, useMemo, useState } from "react";
import { useTranslation } from "../../../i18n";
import { Badge, ExternalLinkIcon, IconButton, Muted, Row, type Tone } from "../../../kit";
import { SkillBodyMarkdown } from "../../parts/ForeignMarkdown";
import { openExternal } from "../../parts/leaveSettings";
import { Group, Line, LinkButton, Text } from "../../parts/parts";
import parts from "../../parts/parts.module.css";
import { useSkillContent } from "../skillActions";
import { reloadSkills, useSkillsStore } from "../skillsStore";
import { SkeletonBar } from "./MarketplaceSkillList";
import styles from "./marketplace.module.css";
import { formatInstallCount, type MarketplaceRow } from "./marketplaceRows";
import { loadMarketplacePreview } from "./marketplaceStore";
import { parseSkillFrontmatter } from "./parseSkillFrontmatter";

/** How long a row is selected before its skill is loaded. Rows passed with the arrow keys aren't loaded. */
const LOAD_AFTER_MS = 120;
/**
 * Widths in percent. They are also used as React keys, so no value may appear twice.
 */
const SKELETON_LINES = [40, 92, 78, 85, 62, 88, 70, 80];

/**
 * Colours a tool by its name, ignoring case. "Bash" and "Bash(git status)" both give a warning,
 * since the second pattern matches the opening bracket. The other names must match in full, so
 * "Read" is info but "Read(src)" is neutral.
 */
const toolTone = (tool: string): Tone =>
  /^(bash|shell|exec|task)$|^bash\(/i.test(tool)
    ? "warning"
    : /^(read|edit|write|multiedit|glob|grep|ls)$/i.test(tool)
      ? "info"
      : "neutral";

/** The row's SKILL.md: undefined while it loads, null when that failed. */
function useMarketplacePreview(row: MarketplaceRow): string | null | undefined {
  // Hooks can't be called conditionally, so for a registry row this one is called with undefined
  // and its result isn't used.
  const fromDisk = useSkillContent(row.isFromLockfile ? row.installed : undefined);
  const [fromRegistry, setText] = useState<string | null>();
  // Pins the row of the first render. A later object for the same id would otherwise restart the
  // effect and load the text again, and this is why a different row needs a new `key`.
  const [first] = useState(row);
  useEffect(() => {
    if (first.isFromLockfile) return;
    const timer = setTimeout(() => loadMarketplacePreview(first).then(setText), LOAD_AFTER_MS);
    // If the user moves on after 80 ms, this stops the timer before the request is sent.
    return () => clearTimeout(timer);
  }, [first]);
  // The disk result has three states that must stay apart: null is a failure, undefined is still
  // loading, and an object has the body. A plain `fromDisk?.body` would turn the failure into
  // endless loading.
  if (!row.isFromLockfile) return fromRegistry;
  return fromDisk === null ? null : fromDisk?.body;
}

/** Shows one skill of the marketplace, with actions as children. Use the row's id as `key`. */
export function MarketplacePreviewPane({ row, children }: { row: MarketplaceRow; children: ReactNode }) {
  const { t } = useTranslation();
  const text = useMarketplacePreview(row);
  // A text that is loading or failed is parsed as an empty string, so the fields below fall back
  // to the other sources.
  const { frontmatter, body } = useMemo(() => parseSkillFrontmatter(text ?? ""), [text]);
  // Compares the scope too, so the details don't come from a copy with the same name elsewhere.
  // Without an installed copy nothing matches.
  const installed = useSkillsStore(({ skills }) =>
    skills.find(({ name, scope }) => name === row.installed?.name && scope === row.installed.scope),
  );
  // `??` falls through just for null and undefined, so an empty value in the frontmatter still
  // wins over the later sources.
  const version = frontmatter.version ?? installed?.version ?? row.version;
  const author = frontmatter.author ?? installed?.metadata?.author ?? row.author;
  const description = frontmatter.description ?? installed?.description ?? row.description;
  // The set drops duplicates, because the tool name is the React key below. Without a list from
  // either source it is empty and the group is hidden.
  const tools = [...new Set(frontmatter.allowedTools ?? installed?.allowedTools)];
  // Missing facts are falsy and get filtered out before the join. The installs are tested against
  // undefined so that a count of 0 is still shown.
  const facts = [
    row.ownerRepo,
    row.installs !== undefined &&
      t("settings:skills.preview.installs", { installs: formatInstallCount(row.installs) }),
    author && `${t("settings:skills.preview.byAuthor")} ${author}`,
    frontmatter.license ?? installed?.license,
  ];
  // Links to the repository, because the registry doesn't report the skill's folder in it.
  const openOnGitHub = () => openExternal(`https://github.com/${row.ownerRepo}`);

  // A file with nothing but frontmatter has an empty body, so the raw text is shown instead. After
  // a failure, a lockfile row offers to reload the skills, while a registry row links to the
  // repository.
  return (
    <>
      <div>
        <Line>
          <h4 className={styles.name}>{frontmatter.name ?? row.name}</h4>
          {version && <Badge>{`v${version}`}</Badge>}
          <span className={parts.end}>
            <IconButton
              icon={ExternalLinkIcon}
              label={t("settings:skills.preview.openOnGitHub")}
              onClick={openOnGitHub}
            />
          </span>
        </Line>
        <Muted>{facts.filter(Boolean).join(" · ")}</Muted>
      </div>
      {children}
      {description && <Text className={styles.description}>{description}</Text>}
      {tools.length > 0 && (
        <Group title={t("settings:skills.preview.declaredTools")}>
          <Row>
            {tools.map((tool) => (
              <Badge
                key={tool}
                tone={toolTone(tool)}
                title={t("settings:marketplacePreviewPane.declaredToolHint", { tool })}
              >
                {tool}
              </Badge>
            ))}
          </Row>
        </Group>
      )}
      <div className={styles.body}>
        {text === undefined && SKELETON_LINES.map((width) => <SkeletonBar key={width} width={width} />)}
        {text && <SkillBodyMarkdown>{body || text}</SkillBodyMarkdown>}
        {text === null && (
          <Text>
            {t(
              row.isFromLockfile
                ? "settings:skills.preview.errorReadDisk"
                : "settings:skills.preview.errorLoadRegistry",
            )}{" "}
            <LinkButton onClick={row.isFromLockfile ? reloadSkills : openOnGitHub}>
              {t(
                row.isFromLockfile
                  ? "settings:skills.preview.reloadSkills"
                  : "settings:skills.preview.openOnGitHubArrow",
              )}
            </LinkButton>
          </Text>
        )}
      </div>
    </>
  );
}
