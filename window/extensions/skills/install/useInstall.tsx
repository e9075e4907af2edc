/*
 * Runs skill installs and keeps the progress or error of each under a key that the caller chooses.
 * An install ends in one of three ways: an error is stored under its key, a collision opens a
 * question, and a success is reported through `onInstalled`. The caller has to render the returned
 * `question`, or the user can't confirm a replacement.
 */
import { useState } from "react";
import type { SkillCollision, SkillInstallScope, SkillSource } from "../../../../contract";
import { Trans, useTranslation } from "../../../i18n";
import { Confirm } from "../../parts/Dialog";
import { Mono } from "../../parts/parts";
import { installFromSource, skillInstallErrorMessage } from "../skillActions";
import { scopeWord } from "../skillPlaces";

export interface Installed {
  source: SkillSource;
  scope: SkillInstallScope;
  name: string;
  version?: string;
  /** it replaced a skill from another source */
  wasForced: boolean;
}

interface InstallState {
  isInstalling?: boolean;
  error?: string;
  /** the source that couldn't be installed, and the folders in it that contain skills */
  source?: SkillSource;
  /**
   * Paths relative to the source; the install form combines them with it to install one of them.
   */
  folders?: string[];
}

/**
 * A GitHub source with a folder gives `owner/repo/skills/pdf`, and one without gives `owner/repo`.
 */
export function sourceText(source: SkillSource): string {
  if (source.kind === "url") return source.url;
  if (source.kind === "local") return source.path;
  return source.kind === "github" && source.subPath
    ? `${source.ownerRepo}/${source.subPath}`
    : source.ownerRepo;
}

function CollisionConfirmModal({
  collision,
  onConfirm,
  onClose,
}: {
  collision: SkillCollision;
  onConfirm(): Promise<void>;
  onClose(): void;
}) {
  const { t } = useTranslation();
  const { name, existingSource, existingVersion, existingScope } = collision;
  const from =
    existingSource.kind === "local"
      ? t("settings:collisionConfirmModal.localFolder", existingSource)
      : sourceText(existingSource);
  return (
    <Confirm
      title={t("settings:collisionConfirmModal.title", { name })}
      label={t("settings:skills.collision.replace")}
      busyLabel={t("settings:skills.collision.replacing")}
      run={onConfirm}
      onClose={onClose}
    >
      <Trans
        i18nKey="settings:collisionConfirmModal.body"
        values={{ scope: scopeWord(existingScope) }}
        components={{
          skill: <Mono>{existingVersion ? `${name} v${existingVersion}` : name}</Mono>,
          from: <Mono>{from}</Mono>,
        }}
      />
    </Confirm>
  );
}

/**
 * Installs skills, and asks before replacing another one with the same name. Several installs can run at once, each
 * with its own key.
 */
export function useInstall(onInstalled: (installed: Installed) => void) {
  const [states, setStates] = useState<Record<string, InstallState | undefined>>({});
  const [asked, setAsked] = useState<{ collision: SkillCollision; confirm(): Promise<void> } | null>(null);

  async function install(
    key: string,
    source: SkillSource,
    scope: SkillInstallScope,
    force?: boolean,
  ): Promise<void> {
    // Replaces the whole entry, so an earlier error and its folders disappear when a new attempt
    // starts. The updater form keeps what other running installs have written in the meantime.
    setStates((all) => ({ ...all, [key]: { isInstalling: true } }));
    const answer = await installFromSource(source, scope, force);
    // Success and collision both clear the entry, so the key no longer counts as installing while
    // the question is open.
    setStates((all) => ({
      ...all,
      [key]:
        "error" in answer
          ? { error: skillInstallErrorMessage(answer, source), source, folders: answer.folders }
          : undefined,
    }));
    // The promise resolves without waiting for the user's answer. Confirming repeats the call with
    // the same key, source and scope, but with `force` set.
    if ("collision" in answer)
      setAsked({ collision: answer.collision, confirm: () => install(key, source, scope, true) });
    // Hands back the very `source` object that was passed in, so the caller can recognise it by
    // identity.
    if ("ok" in answer)
      onInstalled({ source, scope, name: answer.name, version: answer.version, wasForced: force === true });
  }

  return {
    install,
    // An unknown or cleared key gives an empty object, so callers can read its fields directly.
    stateOf: (key: string) => states[key] ?? {},
    question: asked && (
      <CollisionConfirmModal
        collision={asked.collision}
        onConfirm={asked.confirm}
        onClose={() => setAsked(null)}
      />
    ),
  };
}
