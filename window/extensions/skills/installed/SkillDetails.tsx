/*
 * Shows everything about one installed skill below its row: actions, the reason why it may not
 * run, its location, metadata, files and a preview of its instructions. The text and the file list
 * come from `useSkillContent`, the rest from the `skill` object. One `open` state decides whether
 * the full instructions or the confirmation for copying a bundled skill is on top. Uninstalling is
 * left to the caller through `onUninstall`.
 */
import { useState } from "react";
import type { Skill } from "../../../../contract";
import { Trans, useTranslation } from "../../../i18n";
import { Badge, Button, FolderIcon, Loading, Muted, PencilIcon, Row, TrashIcon } from "../../../kit";
import { Confirm, Dialog } from "../../parts/Dialog";
import { SkillBodyMarkdown } from "../../parts/ForeignMarkdown";
import { openInEditor, openWithSystem } from "../../parts/leaveSettings";
import { Group, Mono, Text } from "../../parts/parts";
import parts from "../../parts/parts.module.css";
import { forkBundledSkill, useSkillContent } from "../skillActions";
import styles from "./installed.module.css";

/** The card shows only a few lines, so the rest isn't rendered. */
const PREVIEW_LENGTH = 1500;

/**
 * The default covers skills that don't declare any tools, so the length checks below work without
 * a test for undefined.
 */
function Metadata({ skill: { compatibility, license, allowedTools = [] } }: { skill: Skill }) {
  const { t } = useTranslation();
  // Without this check, a skill that has none of the three values would show a group with a title
  // and no content.
  if (!compatibility && !license && !allowedTools.length) return null;
  // A missing or empty value returns itself, and React renders nothing for it, so no label appears
  // without its text.
  const line = (label: string, value?: string) =>
    value && (
      <div>
        <strong>{label}</strong> {value}
      </div>
    );
  // The tool names serve as React keys and have to be unique, so the `Set` removes repeats: `Read,
  // Read, Bash` gives two badges, in the order of first appearance.
  return (
    <Group title={t("settings:skills.metadataTitle")}>
      {line(t("settings:skills.compatibilityLabel"), compatibility)}
      {line(t("settings:skills.licenseLabel"), license)}
      {allowedTools.length > 0 && (
        <Row>
          {line(t("settings:skills.allowedToolsLabel"), t("settings:skills.allowedToolsHint"))}
          {[...new Set(allowedTools)].map((tool) => (
            <Badge key={tool}>{tool}</Badge>
          ))}
        </Row>
      )}
    </Group>
  );
}

/** The content of an expanded card. */
export function SkillDetails({ skill, onUninstall }: { skill: Skill; onUninstall(): void }) {
  const { t } = useTranslation();
  const { name, baseDir, filePath, shadowedBy } = skill;
  // Has three states that the instructions group tells apart: undefined while loading, null after
  // a failure, and otherwise an object with the body and the bundled files.
  const content = useSkillContent(skill);
  // A single value, so the two dialogs can't be open together. Opening the fork confirmation from
  // the footer of the instructions closes the instructions.
  const [open, setOpen] = useState<"instructions" | "fork" | null>(null);
  const close = () => setOpen(null);
  const isBuiltIn = skill.scope === "bundled";
  // Props shared by the small button in the row and the one in the footer of the instructions
  // dialog, so both act alike.
  const edit = {
    "aria-label": t("settings:skillRow.editSkillMdFor", { name }),
    title: isBuiltIn
      ? t("settings:skills.bundledReadOnlyTitle")
      : t("settings:skillRow.openFileInVantre", { path: filePath }),
    // The file of a bundled skill isn't opened for editing. The user is first asked to make a
    // copy, and after confirming, the editor opens the path that `forkBundledSkill` returns.
    onClick: () => (isBuiltIn ? setOpen("fork") : openInEditor(filePath)),
    children: (
      <>
        <PencilIcon size={12} />
        {t("settings:skills.editSkillMd")}
      </>
    ),
  };

  // Being shadowed takes precedence over the manual-only note, so at most one of the two
  // explanations appears. The preview is `inert`, so links in it can't be clicked or focused, and
  // the button beside it opens the dialog with the uncut body.
  return (
    <>
      <Row>
        <Button
          small
          aria-label={t("settings:skillRow.openFolderFor", { name })}
          title={baseDir}
          onClick={() => openWithSystem(baseDir)}
        >
          <FolderIcon size={12} />
          {t("settings:skills.preview.ribbon.openFolder")}
        </Button>
        <Button small {...edit} />
        {!isBuiltIn && (
          <Button
            small
            variant="danger"
            className={parts.end}
            aria-label={t("settings:skillRow.uninstallSkill", { name })}
            title={t("settings:skillRow.removeFromDisk", { baseDir })}
            onClick={onUninstall}
          >
            <TrashIcon size={12} />
            {t("settings:skills.preview.uninstall")}
          </Button>
        )}
      </Row>
      {shadowedBy ? (
        <Group title={t("settings:skills.whyNotRunningTitle")}>
          <Text>
            <Trans
              i18nKey="settings:skillRow.anotherSkillTakesPriority"
              values={{ name }}
              components={{ strong: <strong /> }}
            />
          </Text>
          <Mono>{t("settings:skillRow.activeVersion", { version: shadowedBy })}</Mono>
        </Group>
      ) : (
        skill.disableModelInvocation && (
          <Group title={t("settings:skills.howThisRunsTitle")}>
            <Text>
              <Trans
                i18nKey="settings:skillRow.manualOnlyDetailFull"
                values={{ name }}
                components={{ code: <Mono /> }}
              />
            </Text>
          </Group>
        )
      )}
      <Group title={t("settings:permissions.location.label")}>
        <Mono>{filePath}</Mono>
      </Group>
      <Group title={t("settings:skills.descriptionTitle")}>
        <Text>{skill.description}</Text>
      </Group>
      <Metadata skill={skill} />
      {content && content.bundledFiles.length > 0 && (
        <Group title={t("settings:skillRow.bundledFiles", { count: content.bundledFiles.length })}>
          <ul className={styles.files}>
            {content.bundledFiles.map((file) => (
              <li key={file}>
                <Mono>{file}</Mono>
              </li>
            ))}
          </ul>
        </Group>
      )}
      <Group title={t("settings:skills.instructionsTitle")}>
        {content === undefined && <Loading>{t("common:status.loadingEllipsis")}</Loading>}
        {content === null && <Muted>{t("settings:skills.failedToLoadBody")}</Muted>}
        {content && (
          <div className={styles.preview}>
            <div inert>
              <SkillBodyMarkdown>{content.body.slice(0, PREVIEW_LENGTH)}</SkillBodyMarkdown>
            </div>
            <button
              type="button"
              className={styles.more}
              aria-label={t("settings:skillRow.viewFullInstructionsFor", { name })}
              onClick={() => setOpen("instructions")}
            >
              {t("settings:skills.viewFullInstructions")}
            </button>
          </div>
        )}
      </Group>
      {open === "instructions" && (
        <Dialog
          title={name}
          size="reading"
          onClose={close}
          subtitle={
            <Muted className={parts.cut} title={filePath}>
              {filePath}
            </Muted>
          }
          footer={<Button {...edit} />}
        >
          <SkillBodyMarkdown>{content?.body}</SkillBodyMarkdown>
        </Dialog>
      )}
      {open === "fork" && (
        <Confirm
          variant="primary"
          title={t("settings:forkBundledSkillModal.title", { skillName: name })}
          label={t("settings:skills.forkModal.confirm")}
          busyLabel={t("settings:skills.forkModal.forking")}
          run={async () => openInEditor((await forkBundledSkill(name)).filePath)}
          onClose={close}
        >
          {t("settings:skills.forkModal.hintLead")} <Mono>{baseDir}</Mono>{" "}
          {t("settings:skills.forkModal.hintTrail")}
        </Confirm>
      )}
    </>
  );
}
