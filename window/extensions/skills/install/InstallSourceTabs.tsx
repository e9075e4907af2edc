/*
 * Lets the user install a skill from typed text or from a chosen folder. Each tab turns its input
 * into a `SkillSource` and passes it to the shared `SourceForm`, which adds the scope, runs the
 * install and shows the result. If the source is refused but contains folders with skills, the
 * form offers those folders for separate installation. Source objects are compared by identity
 * throughout, so a tab must keep passing the same object for as long as its input stays the same.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import type { SkillInstallScope, SkillSource } from "../../../../contract";
import { useTranslation } from "../../../i18n";
import { Button, ErrorText, Muted, Note, Row, Stack, TextInput } from "../../../kit";
import { Field, Line, Mono, Tabs, Text } from "../../parts/parts";
import parts from "../../parts/parts.module.css";
import { useSkillInstallPaths } from "../skillPlaces";
import { toSkillErrorText, useSkillsStore } from "../skillsStore";
import styles from "./install.module.css";
import { ScopePicker } from "./ScopePicker";
import { type Installed, sourceText, useInstall } from "./useInstall";

interface SourceFormProps {
  source: SkillSource | undefined;
  /** whether the user has started to enter another source */
  hasInput: boolean;
  /**
   * Called after the submitted source itself was installed, not after one folder of a collection
   * was.
   */
  onInstalled(): void;
  children: ReactNode;
}

function SourceForm({ source, hasInput, onInstalled, children }: SourceFormProps) {
  const { t } = useTranslation();
  const { resolveInstallScope, folderOf } = useSkillInstallPaths();
  // The user's choice. `resolveInstallScope` turns it into the scope that is used for installing,
  // so the two can differ.
  const [chosen, setScope] = useState<SkillInstallScope>("user-vantre");
  const [last, setLast] = useState<Installed>();
  // The object passed to the last submit. It is a ref so that an install that ends several renders
  // later, for example after the question about replacing, still compares with the current value.
  const sent = useRef<SkillSource>(undefined);
  const { install, stateOf, question } = useInstall((installed) => {
    setLast(installed);
    // `partOf` builds a new object for a folder of a collection, so this comparison fails for it.
    // The input then stays as it is, and the remaining folders stay on offer.
    if (installed.source === sent.current) onInstalled();
  });
  // The submitted source has the key "form", while folders of a collection use their path as the
  // key. That way the form's entry keeps the folder list while single folders are being installed.
  const { isInstalling, error, source: refused, folders = [] } = stateOf("form");
  // The error applies only to the source that caused it.
  const isRefused = error !== undefined && refused === source;
  // Either the refused source, if folders came with the error, or a falsy value. The first shows
  // the list of folders, the second the plain error note.
  const collection = isRefused && folders.length > 0 && source;
  const scope = resolveInstallScope(chosen);
  const skills = useSkillsStore((state) => state.skills);
  // Name and scope must both match, so a change of scope can make a folder installable again. For
  // `skills/pdf` the name compared is `pdf`.
  const isThere = (subPath: string) =>
    skills.some((skill) => skill.scope === scope && skill.name === nameIn(subPath));
  const missing = folders.filter((subPath) => !isThere(subPath));
  const installFrom = (subPath: string) =>
    collection ? install(subPath, partOf(collection, subPath), scope) : undefined;
  const installAll = async () => {
    // Waits for each install before starting the next. `missing` belongs to the render in which
    // the button was clicked, so the loop's list doesn't change while it runs.
    for (const subPath of missing) await installFrom(subPath);
  };
  return (
    <>
      <form
        className={parts.stack}
        onSubmit={(event) => {
          event.preventDefault();
          // Without a source there is nothing to install, and another submit during a running
          // install is ignored.
          if (!source || isInstalling) return;
          // Has to be set before the install starts, because the callback above compares with it.
          sent.current = source;
          install("form", source, scope);
        }}
      >
        {children}
        <Line>
          <ScopePicker scope={chosen} setScope={setScope} />
          <Button
            variant="primary"
            type="submit"
            className={parts.end}
            disabled={!source}
            busy={isInstalling}
          >
            {t(isInstalling ? "settings:skills.install.installing" : "settings:skills.install.install")}
          </Button>
        </Line>
        {last && !hasInput ? (
          <Note tone="success">
            {t("settings:skills.install.installedTo", { path: `${folderOf(last.scope)}/${last.name}` })}
          </Note>
        ) : (
          <Muted>{t("settings:skills.install.willInstallTo", { path: folderOf(scope) })}</Muted>
        )}
        {isRefused && !collection && <Note>{error}</Note>}
        {collection && (
          <>
            <Line>
              <span className={parts.grow}>{t("settings:skills.install.holdsSeveral")}</span>
              <Button
                small
                type="button"
                disabled={missing.length === 0}
                busy={missing.some((subPath) => stateOf(subPath).isInstalling)}
                onClick={installAll}
              >
                {t("settings:skills.install.installAll")}
              </Button>
            </Line>
            <Row className={styles.folders}>
              {folders.map((subPath) => (
                <Button
                  key={subPath}
                  small
                  type="button"
                  title={isThere(subPath) ? t("settings:skills.preview.ribbon.installed") : subPath}
                  disabled={isThere(subPath)}
                  busy={stateOf(subPath).isInstalling}
                  onClick={() => installFrom(subPath)}
                >
                  {isThere(subPath) && "✓ "}
                  {nameIn(subPath)}
                </Button>
              ))}
            </Row>
            {folders.map((subPath) => {
              // Every folder has its own entry, so several failures can be listed side by side.
              const failure = stateOf(subPath).error;
              return failure && <Note key={subPath}>{`${subPath}: ${failure}`}</Note>;
            })}
          </>
        )}
      </form>
      {question}
    </>
  );
}

/**
 * The match is greedy and removes everything up to the last slash: `a/b/pdf` becomes `pdf`. A path
 * without a slash stays unchanged.
 */
const nameIn = (subPath: string): string => subPath.replace(/.*\//, "");

/** The source of one skill in a collection. */
const partOf = (collection: SkillSource, subPath: string): SkillSource =>
  collection.kind === "local"
    ? { kind: "local", path: `${collection.path}/${subPath}` }
    : ({ ...collection, subPath } as SkillSource);

function UrlTab() {
  const { t } = useTranslation();
  const [text, setText] = useState("");
  const [parsed, setParsed] = useState<{ text: string; source?: SkillSource }>();
  useEffect(() => {
    const show = (source?: SkillSource) => setParsed({ text, source });
    // Blank text isn't parsed, so it gives neither a source nor an error. A rejected call is
    // treated like an answer without a source and leads to the help for invalid input.
    if (text.trim())
      window.hostAPI.skills.parseSource(text).then(
        (answer) => show(answer.source),
        () => show(),
      );
  }, [text]);
  // `parsed` applies only to the text that it was made from.
  const isParsed = parsed?.text === text;
  // Clears the field, unless the user has typed another source during the install.
  const clear = () => setText((now) => (now === text ? "" : now));
  // Undefined until the current text has been parsed, which keeps the install button disabled for
  // that time.
  const source = isParsed ? parsed.source : undefined;
  return (
    <SourceForm source={source} hasInput={text !== ""} onInstalled={clear}>
      <Field label={t("settings:skills.urlTab.sourceLabel")}>
        <TextInput
          autoFocus
          spellCheck={false}
          placeholder={t("settings:skills.urlTab.placeholder")}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
      </Field>
      {isParsed && !source && <ErrorText>{t("settings:skills.urlTab.invalidUrlHelp")}</ErrorText>}
      {source?.kind === "github" && (
        <Text>
          {t("settings:urlTab.willInstall", {
            target: sourceText(source) + (source.ref ? ` @ ${source.ref}` : ""),
          })}
        </Text>
      )}
    </SourceForm>
  );
}

type FolderSource = Extract<SkillSource, { kind: "local" }>;

function FolderTab() {
  const { t } = useTranslation();
  // The state keeps one `source` object, because `SourceForm` compares it with the one that caused an error.
  const [{ source, error }, setState] = useState<{ source?: FolderSource; error?: string }>({});
  // A falsy path leaves the state alone. A new folder replaces the whole state and so drops an old
  // error, while a failure keeps the earlier folder next to the new message.
  const choose = () =>
    window.hostAPI.skills.chooseFolder().then(
      (path) => path && setState({ source: { kind: "local", path } }),
      (failure) => setState({ source, error: toSkillErrorText(failure) }),
    );
  return (
    <SourceForm
      source={source}
      hasInput={Boolean(source)}
      onInstalled={() => setState((now) => (now.source === source ? {} : now))}
    >
      <Line>
        <span className={parts.grow}>
          {source ? <Mono>{source.path}</Mono> : t("settings:skills.folderTab.noFolderSelected")}
        </span>
        <Button onClick={choose}>{t("settings:skills.folderTab.chooseFolder")}</Button>
      </Line>
      <Text>{t("settings:skills.folderTab.help")}</Text>
      {error && <Note>{error}</Note>}
    </SourceForm>
  );
}

export function InstallSourceTabs() {
  const { t } = useTranslation();
  // Only the selected tab is mounted, so switching discards the other tab's input and messages.
  const [tab, setTab] = useState<"url" | "folder">("url");
  return (
    <Stack>
      <Tabs
        tabs={{ url: t("settings:mcp.dialog.urlLabel"), folder: t("settings:skills.folderTab.folderLabel") }}
        value={tab}
        onChange={setTab}
      />
      {tab === "url" ? <UrlTab /> : <FolderTab />}
    </Stack>
  );
}
