/*
 * Draws one MCP server as a card with its status, a few facts, its actions, and notes for errors
 * and sign-in. What the card offers follows from the server's status and scope, which come in as
 * props; its own state covers just the view and the operation in progress. Operations run through
 * one helper that marks them as running, calls the MCP store or the sign-in hook, and shows a
 * failure as a note. Built-in servers, those with the scope "default", are signed in to instead of
 * edited or removed.
 */
import { memo, useState } from "react";
import type { McpOwnScope, McpServer, McpServerStatus } from "../../../contract";
import { localizeHostText, type TextKey, useTranslation } from "../../i18n";
import {
  Badge,
  CloseIcon,
  type Icon,
  KeyIcon,
  Note,
  PencilIcon,
  PlayIcon,
  PlugIcon,
  Row,
  SparkleIcon,
  StopIcon,
  type Tone,
  TrashIcon,
  UserIcon,
  useCompactWidth,
} from "../../kit";
import { Confirm } from "../parts/Dialog";
import { hasTabs, openRepairChat } from "../parts/leaveSettings";
import { Card, Chevron, Dot } from "../parts/parts";
import parts from "../parts/parts.module.css";
import { COMPACT_CARD, type ResponsiveAction, ResponsiveActions } from "../parts/ResponsiveActions";
import { buildMcpFixRequest } from "./buildMcpFixRequest";
import styles from "./mcp.module.css";
import {
  cancelAuth,
  clearAuthTokens,
  connectServer,
  disconnectServer,
  enableServer,
  formatMcpError,
  removeServer,
} from "./mcpStore";
import { Configuration, ServerDetails } from "./ServerDetails";
import { SignInPanel } from "./SignInPanel";
import { useBuiltInSignIn } from "./useBuiltInSignIn";

/**
 * Typed as a full Record, so a new status doesn't compile until it has a tone.
 */
const STATUS_TONES: Record<McpServerStatus, Tone> = {
  ready: "success",
  connecting: "warning",
  initializing: "warning",
  authenticating: "warning",
  error: "error",
  disabled: "neutral",
  disconnected: "neutral",
};

/** For each operation: its label, its label while running, and its icon. */
const OPERATIONS = {
  signOut: ["settings:mcp.serverCard.signOut", "settings:mcp.serverCard.signingOut", UserIcon],
  signIn: ["settings:mcp.serverCard.signIn", "settings:mcp.serverCard.signingIn", UserIcon],
  disconnect: ["settings:mcp.serverCard.disconnect", "settings:mcp.serverCard.disconnecting", StopIcon],
  enable: ["settings:mcp.serverCard.enable", "settings:mcp.serverCard.enabling", PlayIcon],
  connect: ["settings:mcp.serverCard.connect", "settings:mcp.serverCard.connecting", PlugIcon],
  cancelAuth: ["common:buttons.cancel", "settings:mcp.serverCard.cancelling", CloseIcon],
  reauthenticate: ["settings:mcp.serverCard.reauthenticate", "settings:mcp.serverCard.connecting", KeyIcon],
} satisfies Record<string, [TextKey, TextKey, Icon]>;

/**
 * Derived from the table, whose literal keys `satisfies` preserves, so an operation can't be used
 * without its labels and icon.
 */
type Operation = keyof typeof OPERATIONS;

interface MCPServerCardProps {
  server: McpServer;
  onEdit(server: McpServer): void;
}

/**
 * `memo` skips rendering while `server` and `onEdit` stay the same objects. A parent that creates
 * a new `onEdit` on each render loses that benefit.
 */
export const MCPServerCard = memo(({ server, onEdit }: MCPServerCardProps) => {
  const { t } = useTranslation();
  const { name, scope, status, config, serverInfo } = server;
  const { ref, isCompact } = useCompactWidth(COMPACT_CARD);
  const [isExpanded, setExpanded] = useState(false);
  const [isRemoving, setRemoving] = useState(false);
  // Both parts share one object, so starting an operation clears the last error, and ending one
  // clears `running`. This error comes from the card's own operations, while `failure` below is
  // reported on the server itself.
  const [{ running, error }, setState] = useState<{ running?: Operation; error?: string }>({});
  const signIn = useBuiltInSignIn(server);
  const isBuiltIn = scope === "default";
  // An authentication error takes precedence if the server has both.
  const failure = server.authError ?? server.error;

  // Wraps a piece of work as an action for the menu. `isShown` is `unknown` because callers pass
  // things like an account, and only its truthiness counts. While one operation runs, all of them
  // are disabled, but just that one looks busy and gets the second label.
  const operation = (id: Operation, isShown: unknown, work: () => Promise<unknown>): ResponsiveAction => ({
    id,
    label: t(OPERATIONS[id][running === id ? 1 : 0]),
    icon: OPERATIONS[id][2],
    hidden: !isShown,
    busy: running === id,
    disabled: running !== undefined,
    // Both outcomes replace the whole state. If a rejection left `running` set, the operations
    // would stay disabled.
    onSelect() {
      setState({ running: id });
      work().then(
        () => setState({}),
        (failure) =>
          setState({ error: t("settings:mcp.serverCard.enableFailed", { error: formatMcpError(failure) }) }),
      );
    },
  });
  // The order here is the order on the card. A ready built-in server with an account gets Sign
  // Out, Sign In and Disconnect; a disconnected server of the user's own gets Connect, Edit and
  // Remove. Reauthenticating clears the old tokens before it connects, and doesn't connect if
  // clearing them fails.
  const actions: ResponsiveAction[] = [
    operation("signOut", status === "ready" && signIn.account, signIn.signOut),
    operation("signIn", isBuiltIn && (status === "ready" || status === "disconnected"), signIn.signIn),
    operation("disconnect", status === "ready" && (!isBuiltIn || signIn.account), async () => {
      // Signs out while the server is still connected. The card's test expects the disconnect to
      // follow even when the host refuses to sign out.
      if (isBuiltIn) await signIn.signOut();
      await disconnectServer(name);
    }),
    operation("enable", status === "disabled", () => enableServer(name)),
    operation("connect", status === "error" || (status === "disconnected" && !isBuiltIn), () =>
      connectServer(name),
    ),
    operation("cancelAuth", status === "authenticating", () => cancelAuth(name)),
    operation("reauthenticate", status === "error" && server.requiresAuth, () =>
      clearAuthTokens(name).then(() => connectServer(name)),
    ),
    {
      id: "fixWithAi",
      label: t("settings:mcp.serverCard.fixWithAi"),
      icon: SparkleIcon,
      tone: "accent",
      hidden: status !== "error" || !hasTabs(),
      // Opens a chat with a request built from this server. It is offered only for a server in
      // error, and only when hasTabs() holds.
      onSelect: () => openRepairChat(`Fix MCP: ${name}`, buildMcpFixRequest(server)),
    },
    // Editing and removing are never disabled, because they are the way out if the server's start hangs.
    {
      id: "edit",
      label: t("common:buttons.edit"),
      icon: PencilIcon,
      hidden: isBuiltIn,
      onSelect: () => onEdit(server),
    },
    {
      id: "remove",
      label: t("common:buttons.remove"),
      icon: TrashIcon,
      tone: "danger",
      separatorBefore: true,
      hidden: isBuiltIn,
      // Only opens the question; removeServer runs once the user confirms. Because built-in
      // servers hide this action, the scope passed on is never "default", which is what the cast
      // to McpOwnScope relies on.
      onSelect: () => setRemoving(true),
    },
  ];
  // Missing version and empty lists give undefined or false, which are filtered out before
  // joining. A server with version 1.2, three tools and nothing else shows "v1.2", a dot and the
  // count of tools.
  const facts = [
    serverInfo?.version && `v${serverInfo.version}`,
    ...(["tools", "resources", "prompts"] as const).map(
      (list) =>
        server[list].length > 0 &&
        t(`settings:mcp.serverCard.counts.${list}`, { count: server[list].length }),
    ),
  ];

  return (
    <Card ref={ref} tone={scope} role="group" aria-label={name}>
      <Row>
        <button
          type="button"
          className={`${parts.opener} ${styles.head}`}
          aria-expanded={isExpanded}
          onClick={() => setExpanded(!isExpanded)}
        >
          <Chevron />
          <span className={styles.name}>{config.displayName || name}</span>
          {isBuiltIn && <Badge tone="default">{t("settings:mcp.serverCard.defaultBadge")}</Badge>}
          <Badge tone={STATUS_TONES[status]} className={styles.status} data-status={status}>
            <Dot tone={STATUS_TONES[status]} />
            {status}
          </Badge>
          <span className={parts.muted}>{facts.filter(Boolean).join(" · ")}</span>
        </button>
        <ResponsiveActions isCompact={isCompact} actions={actions} />
      </Row>
      {status === "authenticating" && <Note tone="info">{t("settings:mcp.serverCard.waitingForAuth")}</Note>}
      {error && <Note>{error}</Note>}
      <SignInPanel signIn={signIn} />
      {failure && <Note>{localizeHostText(failure)}</Note>}
      {isExpanded && <ServerDetails server={server} />}
      {/* Enabling a server from the project's folder approves its configuration, so the user must see it first. */}
      {!isExpanded && status === "disabled" && scope === "project" && (
        <Configuration config={config} awaitsApproval />
      )}
      {isRemoving && (
        <Confirm
          title={t("settings:mcp.serverCard.removeServer")}
          label={t("common:buttons.remove")}
          run={() => removeServer(name, scope as McpOwnScope)}
          onClose={() => setRemoving(false)}
        >
          {t("settings:mcpServerCard.deleteConfirm", { name })}
        </Confirm>
      )}
    </Card>
  );
});
