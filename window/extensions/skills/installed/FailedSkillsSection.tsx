/*
 * Lists the skills that have a load error or warning, and offers ways to deal with each one. The
 * section limits how many cards are visible, a card opens and closes its details, and the details
 * hold the actions: open the folder, reload, start a repair chat, or uninstall after a
 * confirmation. Folder and name are derived from the file path in the card and passed down, so the
 * card's heading, the chat title and the confirmation agree.
 */
import { useState } from "react";
import type { FailedSkill } from "../../../../contract";
import { localizeHostText, useTranslation } from "../../../i18n";
import {
  Badge,
  Button,
  FolderIcon,
  Muted,
  Note,
  RefreshIcon,
  Row,
  SparkleIcon,
  Stack,
  TrashIcon,
} from "../../../kit";
import { Confirm } from "../../parts/Dialog";
import { hasTabs, openRepairChat, openWithSystem, quoteAsCode } from "../../parts/leaveSettings";
import { Card, Chevron, Heading, LinkButton, Mono } from "../../parts/parts";
import parts from "../../parts/parts.module.css";
import { uninstallFailedSkill } from "../skillActions";
import { reloadSkills } from "../skillsStore";
import styles from "./installed.module.css";

const SHOWN_AT_FIRST = 3;

/**
 * Builds the first message of the repair chat. It contains the parser message as it was reported,
 * whereas the card shows a localized form. An "error" is described as a failed load, and any other
 * level as a skill that loads but needs mending.
 */
const repairPrompt = ({
  filePath,
  level,
  scope,
  message,
}: FailedSkill) => `The SKILL.md at \`${filePath}\` ${level === "error" ? "failed to load" : "loads, but should be mended"}.

**Severity:** ${level}
**Reported scope:** ${scope}
**Parser message:**
${quoteAsCode(message)}

**Step 1 — Read the file:** Use Read on the path above to see the current frontmatter and body.
**Step 2 — Diagnose:** Common causes are:
- Missing required \`description\` field
- \`name\` doesn't match the parent folder, exceeds 64 chars, or contains invalid characters (only lowercase a-z0-9 and hyphens allowed)
- Unquoted colon in a YAML value
- \`description\` exceeds 1024 chars
**Step 3 — Fix:** Edit the SKILL.md so the frontmatter parses cleanly. Do NOT invent a description — if one is missing, ask the user what the skill is for via AskUserQuestion before writing it.
**Step 4 — Verify:** After the fix, ask the user to click "Reload" in Settings → Skills, then confirm the skill now appears in the catalog.`;

function FailedSkillCard({ failed, isAlone }: { failed: FailedSkill; isAlone: boolean }) {
  // `isAlone` sets just the initial state. Cards are keyed by file path, so one that stays in the
  // list remains open or closed as the user left it when other failures come or go.
  const [isExpanded, setExpanded] = useState(isAlone);
  const { filePath, level, message } = failed;
  // Removes the last path segment, with either kind of slash: `/skills/pdf/SKILL.md` becomes
  // `/skills/pdf`. The next line keeps the last segment of that, `pdf`. The name comes from the
  // folder because the file's own frontmatter may be what failed to parse.
  const dir = filePath.replace(/[\\/][^\\/]*$/, "");
  const name = dir.replace(/.*[\\/]/, "");
  return (
    <Card tone={level} role="group" aria-label={name}>
      <button
        type="button"
        className={parts.opener}
        aria-expanded={isExpanded}
        title={filePath}
        onClick={() => setExpanded(!isExpanded)}
      >
        <Chevron />
        <span className={styles.name}>{name}</span>
        <Badge tone={level}>{level.toUpperCase()}</Badge>
        {!isExpanded && (
          <span className={`${styles.summary} ${parts.grow}`}>{localizeHostText(message)}</span>
        )}
      </button>
      {isExpanded && <FailedSkillDetails failed={failed} dir={dir} name={name} />}
    </Card>
  );
}

/**
 * Mounted only while its card is expanded, so collapsing the card also discards an open
 * confirmation.
 */
function FailedSkillDetails({ failed, dir, name }: { failed: FailedSkill; dir: string; name: string }) {
  const { t } = useTranslation();
  // The uninstall button only opens the confirmation; the removal itself starts from `Confirm`.
  // Bundled skills don't get the button.
  const [isRemoving, setRemoving] = useState(false);
  const { filePath, scope, message } = failed;
  return (
    <>
      <Muted>{filePath}</Muted>
      <Note role="note">{localizeHostText(message)}</Note>
      <Row>
        <Button small onClick={() => openWithSystem(dir)}>
          <FolderIcon size={12} />
          {t("settings:skills.preview.ribbon.openFolder")}
        </Button>
        <Button small onClick={reloadSkills}>
          <RefreshIcon size={12} />
          {t("settings:skills.failed.reload.ariaLabel")}
        </Button>
        {hasTabs() && (
          <Button
            small
            className={parts.ai}
            onClick={() => openRepairChat(`Fix Skill: ${name}`, repairPrompt(failed))}
          >
            <SparkleIcon size={12} />
            {t("settings:mcp.serverCard.fixWithAi")}
          </Button>
        )}
        {scope !== "bundled" && (
          <Button
            small
            variant="danger"
            className={parts.end}
            aria-label={t("settings:failedSkillsSection.uninstallAriaLabel", { name })}
            title={t("settings:failedSkillsSection.removeFromDiskTitle", { dir })}
            onClick={() => setRemoving(true)}
          >
            <TrashIcon size={12} />
            {t("settings:skills.preview.uninstall")}
          </Button>
        )}
      </Row>
      {isRemoving && (
        <Confirm
          title={t("settings:uninstallConfirmModal.title", { skillName: name })}
          label={t("settings:skills.preview.uninstall")}
          busyLabel={t("settings:skills.uninstall.uninstalling")}
          run={() => uninstallFailedSkill(failed)}
          onClose={() => setRemoving(false)}
        >
          {t("settings:uninstallConfirmModal.folderHintBefore")} <Mono>{dir}</Mono>{" "}
          {t("settings:uninstallConfirmModal.folderHintAfter")}
        </Confirm>
      )}
    </>
  );
}

export function FailedSkillsSection({ errors }: { errors: FailedSkill[] }) {
  const { t } = useTranslation();
  const [showsAll, setShowsAll] = useState(false);
  // With 5 failures this is 2: three cards are shown, and the link offers two more. With three or
  // fewer it is zero or negative, and there is no link.
  const beyond = errors.length - SHOWN_AT_FIRST;
  // Comes after the hooks, which have to run on every render. While the section stays mounted,
  // `showsAll` survives a moment without failures.
  if (!errors.length) return null;
  return (
    <Stack id="setting-skills-failed">
      <Heading>{t("settings:skillsSettingsTab.needsAttention", { count: errors.length })}</Heading>
      {errors.slice(0, showsAll ? undefined : SHOWN_AT_FIRST).map((failed) => (
        <FailedSkillCard key={failed.filePath} failed={failed} isAlone={errors.length === 1} />
      ))}
      {beyond > 0 && (
        <LinkButton onClick={() => setShowsAll(!showsAll)}>
          {showsAll
            ? t("settings:skills.failed.showLess")
            : t("settings:failedSkillsSection.showMore", { count: beyond })}
        </LinkButton>
      )}
    </Stack>
  );
}
