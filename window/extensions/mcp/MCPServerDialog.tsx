/*
 * Adds an MCP server or edits an existing one. The form is built from the stored config and the
 * server's secrets, and on saving readForm splits it again into a config and changes to the
 * secrets. The secrets are written before the config, each through its own call. Text pasted into
 * the command field may describe several servers; the dialog then steps through them, one save at
 * a time. While an edited server's secrets load, the form can't be used.
 */
import { type FormEvent, useEffect, useId, useState } from "react";
import { type McpOwnScope, type McpServer, type McpTransport, validateServerName } from "../../../contract";
import { useCurrentProjectPath, useIsStudioMode } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, LockIcon, Muted, Note, Select, TextInput } from "../../kit";
import { Dialog } from "../parts/Dialog";
import { closeSettings } from "../parts/leaveSettings";
import { Field, Line } from "../parts/parts";
import styles from "./mcp.module.css";
import { addServer, formatMcpError, updateServer } from "./mcpStore";
import {
  becomesSecret,
  formOf,
  type PastedServer,
  pastedServers,
  readForm,
  type ServerForm,
  TRANSPORTS,
} from "./serverForm";
import { ValueRows } from "./ValueRows";

/**
 * Its keys are the scopes a user can choose, in the order in which the select lists them.
 */
const SCOPE_TEXTS = {
  project: "settings:mcp.dialog.scopeProject",
  local: "settings:mcp.dialog.scopeLocal",
  user: "settings:mcp.dialog.scopeUser",
} as const;

interface MCPServerDialogProps {
  /** undefined for a new server */
  editServer?: McpServer;
  /**
   * Counts for a new server only; an edited one keeps its own scope.
   */
  defaultScope: McpOwnScope;
  onClose(): void;
}

export function MCPServerDialog({ editServer, defaultScope, onClose }: MCPServerDialogProps) {
  const { t } = useTranslation();
  const formId = useId();
  const project = useCurrentProjectPath() || undefined;
  const isStudio = useIsStudioMode();
  // A new server has nothing stored, so readForm compares its form with an empty config.
  const stored = editServer?.config ?? {};
  const [typedName, setName] = useState(editServer?.name ?? "");
  const [scope, setScope] = useState((editServer?.scope ?? defaultScope) as McpOwnScope);
  // Starts without secret values. For an edited server, the effect below builds the form again
  // once they are loaded.
  const [form, setForm] = useState(() => formOf(stored, {}));
  // null means that the secrets are still loading, which makes the form inert and disables the
  // submit button. A new server has none to wait for and starts with an empty list.
  const [vaultKeys, setVaultKeys] = useState<string[] | null>(editServer ? null : []);
  // If several servers were pasted, saving one shows the next.
  const [pasted, setPasted] = useState<{ servers: PastedServer[]; at: number }>({ servers: [], at: 0 });
  const [{ error, isSaving }, setState] = useState<{ error?: string; isSaving?: boolean }>({});
  // Merges into the form of the current render, so a second call in the same handler would undo
  // the first. Fields that change together must go into one call.
  const change = (fields: Partial<ServerForm>) => setForm({ ...form, ...fields });
  // Ignores attempts to close while saving, so that the outcome of the save can still be shown.
  const close = () => isSaving || onClose();

  // If the secrets can't be loaded, the rows keep the references to them, which are saved unchanged.
  useEffect(() => {
    if (!editServer) return;
    window.mcpAPI
      .getSecrets(editServer.name)
      .catch(() => ({}))
      .then((vault) => {
        // Replaces the whole form. No typed text is lost on the first load, because the form is
        // inert until vaultKeys is set. A failed load arrives here as an empty vault and unlocks
        // the form too.
        setForm(formOf(editServer.config, vault));
        setVaultKeys(Object.keys(vault));
      });
  }, [editServer]);

  // Shows one of the pasted servers and clears the last error. The first one leaves a name alone
  // that the user has typed already; later ones always bring their own, since the typed name went
  // to the server saved before. With "mine" typed and two servers pasted, the first is saved as
  // "mine" and the second shows its pasted name.
  function showPasted(servers: PastedServer[], at: number) {
    setPasted({ servers, at });
    setForm(servers[at].form);
    if (at > 0 || !typedName) setName(servers[at].name);
    setState({});
  }

  // Runs the checks that need no host before it marks the dialog as saving. A failed check throws,
  // so that it ends up in the same note as a failed call.
  async function save(event: FormEvent) {
    event.preventDefault();
    const name = typedName.trim();
    try {
      // The name of an edited server isn't checked, because its field is disabled.
      // validateServerName returns the text of the fault, if there is one.
      const fault = !editServer && validateServerName(name);
      if (fault) throw new Error(fault);
      const { config, newSecrets, keysToRemove } = readForm(form, stored, vaultKeys ?? []);
      // Only the user scope works without an open project.
      if (!project && scope !== "user") throw new Error(t("settings:mcp.dialog.errors.noProjectDir"));
      setState({ isSaving: true });
      // Checks the name before writing the secrets, which would otherwise replace those of the server with the same
      // name.
      if (!editServer && (await window.mcpAPI.getServer(name, scope)))
        throw new Error(t("settings:mcp.dialog.errors.nameTaken", { name }));
      // Skips the call if no secret changes. If it fails, the config isn't saved either.
      if (Object.keys(newSecrets).length || keysToRemove.length)
        await window.mcpAPI.setSecrets(name, newSecrets, keysToRemove, scope);
      await (editServer ? updateServer : addServer)(name, config, scope, project);
      // With three servers, saving at 0 and 1 shows the next one; at 2 the condition 3 < 3 is
      // false and the dialog closes. showPasted also ends the saving state, which makes the form
      // ready for the next server.
      if (pasted.at + 1 < pasted.servers.length) showPasted(pasted.servers, pasted.at + 1);
      else onClose();
    } catch (failure) {
      // Replacing the whole state also drops `isSaving`, so the user can correct the form and try
      // again. The general text is used when formatMcpError has nothing to say.
      setState({
        error:
          formatMcpError(failure) ||
          t(`settings:mcp.dialog.errors.${editServer ? "updateFailed" : "addFailed"}`),
      });
    }
  }

  const textField = (field: "command" | "args" | "url", text: "command" | "arguments" | "url") => (
    <Field label={t(`settings:mcp.dialog.${text}Label`)}>
      <TextInput
        placeholder={t(`settings:mcp.dialog.${text}Placeholder`)}
        spellCheck={false}
        value={form[field]}
        onChange={({ target }) => {
          // Only the command field looks for pasted server definitions. If there are none, the
          // text is taken as typed.
          const servers = field === "command" ? pastedServers(target.value) : [];
          if (servers.length > 0) showPasted(servers, 0);
          else change({ [field]: target.value });
        }}
      />
    </Field>
  );
  const isProgram = form.type === "stdio";
  const [label, busyLabel] = editServer
    ? (["saveChanges", "saving"] as const)
    : (["addServer", "adding"] as const);

  return (
    <Dialog
      title={
        t(editServer ? "settings:mcp.dialog.editTitle" : "settings:mcp.dialog.addTitle") +
        (pasted.servers.length > 1 ? ` (${pasted.at + 1}/${pasted.servers.length})` : "")
      }
      onClose={close}
      onKey={({ key }) => key === "Escape" && closeSettings()}
      footer={
        <>
          <Button disabled={isSaving} onClick={close}>
            {t("common:buttons.cancel")}
          </Button>
          <Button variant="primary" type="submit" form={formId} busy={isSaving} disabled={!vaultKeys}>
            {t(`settings:mcp.dialog.${isSaving ? busyLabel : label}`)}
          </Button>
        </>
      }
    >
      {error && <Note>{error}</Note>}
      <form id={formId} className={styles.form} inert={!vaultKeys} onSubmit={save}>
        {isStudio && (
          <Muted>{t(editServer ? SCOPE_TEXTS[scope] : "settings:mcp.dialog.studioScopeHint")}</Muted>
        )}
        <Field label={t("settings:mcp.dialog.serverNameLabel")}>
          <TextInput
            autoFocus={!editServer}
            disabled={Boolean(editServer)}
            placeholder={t("settings:mcp.dialog.serverNamePlaceholder")}
            spellCheck={false}
            value={typedName}
            onChange={({ target }) => setName(target.value)}
          />
        </Field>
        {!isStudio && (
          <Field label={t("settings:mcp.dialog.scopeLabel")}>
            <Select
              disabled={Boolean(editServer)}
              value={scope}
              onChange={({ target }) => setScope(target.value as McpOwnScope)}
            >
              {Object.entries(SCOPE_TEXTS).map(([id, text]) => (
                <option key={id} value={id}>
                  {t(text)}
                </option>
              ))}
            </Select>
          </Field>
        )}
        <Field label={t("settings:mcp.dialog.transportTypeLabel")}>
          <Select
            value={form.type}
            onChange={({ target }) => {
              const type = target.value as McpTransport;
              // The rows are environment variables for a stdio server and headers for the others.
              // They are dropped when either the old or the new type is stdio, and kept between
              // two types that use a URL.
              change({ type, rows: isProgram || type === "stdio" ? [] : form.rows });
              // An error about the former transport no longer applies.
              setState({});
            }}
          >
            {TRANSPORTS.map((type) => (
              <option key={type}>{type}</option>
            ))}
          </Select>
        </Field>
        {isProgram ? textField("command", "command") : textField("url", "url")}
        {isProgram && textField("args", "arguments")}
        <ValueRows
          kind={isProgram ? "env" : "headers"}
          rows={form.rows}
          onChange={(rows) => change({ rows })}
        />
        {scope === "project" && form.rows.some(becomesSecret) && (
          <Muted>{t("settings:mcp.dialog.secretsEncryptedNote")}</Muted>
        )}
        {isProgram && Boolean(vaultKeys?.length) && (
          <Line>
            <LockIcon size={12} />
            <Muted>{t("settings:mcp.dialog.secretsInVault", { count: vaultKeys?.length })}</Muted>
          </Line>
        )}
      </form>
    </Dialog>
  );
}
