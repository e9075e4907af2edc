/*
 * Draws the settings page where users list, filter, add and edit MCP servers and switch the
 * related features. When the page mounts, it asks the shared store for servers and permissions and
 * calls `followServers`; the list then reads its servers, loading flags and errors from that same
 * store. A card hands its server back through `setEdited`, which opens the dialog, and the add
 * button opens the same dialog without a server. The permissions panel is drawn only while the MCP
 * tools are on.
 */
import { useEffect, useState } from "react";
import { ALL_MCP_TOOLS, type McpOwnScope, type McpServer } from "../../../contract";
import {
  useEnableMcpPromptSlashCommands,
  useEnableMcpResourceMentions,
  useIsStudioMode,
  useSetEnableMcpPromptSlashCommands,
  useSetEnableMcpResourceMentions,
} from "../../core";
import { useTranslation } from "../../i18n";
import {
  Button,
  EmptyState,
  Loading,
  Note,
  PlusIcon,
  Row,
  SettingContainer,
  SettingsPage,
  SettingTitle,
  Stack,
  SwitchSetting,
  useCompactWidth,
} from "../../kit";
import { Heading, PageTitle } from "../parts/parts";
import { COMPACT_PAGE } from "../parts/ResponsiveActions";
import { ScopeFilter } from "../parts/ScopeFilter";
import { usePortions } from "../parts/usePortions";
import { MCPPermissionsPanel } from "./MCPPermissionsPanel";
import { MCPServerCard } from "./MCPServerCard";
import { MCPServerDialog } from "./MCPServerDialog";
import {
  fetchPermissions,
  fetchServers,
  followServers,
  switchTools,
  useAreToolsOn,
  useMCPStore,
} from "./mcpStore";

/**
 * Apart from `all`, each key is compared with a server's `scope`, so it must be spelled exactly
 * like the scope value. The order of the keys is also the order of the filter's options.
 */
const MCP_SCOPE_FILTERS = {
  all: "settings:mcp.tab.scopeAll",
  project: "settings:mcp.tab.scopeProject",
  local: "settings:mcp.tab.scopeLocal",
  user: "settings:mcp.tab.scopeUser",
  default: "settings:mcp.tab.scopeDefault",
} as const;

type Filter = keyof typeof MCP_SCOPE_FILTERS;

/**
 * Picks the scope that the dialog starts with. In Studio mode it's `user` whatever the filter.
 * Otherwise a filter of `local` gives `local`, while `all` and `default` give `project`, because
 * `all` is no scope and users can't add built-in servers.
 */
const defaultScopeForNewServer = (isStudio: boolean, filter: Filter): McpOwnScope =>
  isStudio ? "user" : filter === "all" || filter === "default" ? "project" : filter;

function Servers() {
  const { t } = useTranslation();
  const { servers, isLoading, isRefreshing, error, fileFault } = useMCPStore();
  const isStudio = useIsStudioMode();
  const { ref, isCompact } = useCompactWidth(COMPACT_PAGE);
  const [chosen, setFilter] = useState<Filter>("all");
  // `null` keeps the dialog closed, `new` opens it without a server, and a server opens it to edit
  // that one.
  const [edited, setEdited] = useState<McpServer | "new" | null>(null);
  // The filter isn't drawn in Studio mode, so an earlier choice must not go on hiding servers
  // there. `chosen` keeps its value and applies again outside that mode.
  const filter = isStudio ? "all" : chosen;
  const within = (scope: Filter) =>
    Object.values(servers).filter((server) => scope === "all" || server.scope === scope);
  // Only the status `error` counts as failing. Servers in any other state, such as disabled ones,
  // go to the second group.
  const failing = within(filter).filter(({ status }) => status === "error");
  const others = within(filter).filter(({ status }) => status !== "error");
  // One count covers both groups, failing servers first. With 3 failing and 10 others, a count of
  // 5 draws the 3 failing cards and 2 others. With a count of 2, the second slice would end at -1
  // and draw 9 of the others, so `Math.max` holds it at 0.
  const drawn = usePortions(failing.length + others.length);
  // Ignores the chosen filter, so that the filter stays on screen when its scope is empty and the
  // user can switch back.
  const hasServers = within("all").length > 0;
  // The prefix keeps a server named `failing` or `others` from sharing a key with a heading in the
  // same list.
  const cardOf = (server: McpServer) => (
    <MCPServerCard key={`card:${server.name}`} server={server} onEdit={setEdited} />
  );

  // Servers already in the store stay drawn during loading or beside an error, since the list
  // tests for neither. The empty state does wait for both, so that it doesn't claim there are no
  // servers when they just couldn't be read.
  return (
    <Stack ref={ref}>
      <Row>
        <PageTitle>{t("settings:mcp.tab.serversTitle")}</PageTitle>
        {isRefreshing && !isLoading && <Loading>{t("settings:mcp.tab.refreshingServers")}</Loading>}
        <Button variant="primary" onClick={() => setEdited("new")}>
          <PlusIcon size={14} />
          {t("settings:mcp.dialog.addServer")}
        </Button>
      </Row>
      {isLoading && <Loading>{t("settings:mcp.tab.loadingServers")}</Loading>}
      {error && !isLoading && <Note>{error}</Note>}
      {fileFault && !isLoading && <Note>{fileFault}</Note>}
      {hasServers && !isStudio && (
        <ScopeFilter
          isCompact={isCompact}
          value={filter}
          onChange={setFilter}
          options={(Object.keys(MCP_SCOPE_FILTERS) as Filter[])
            .map((id) => ({ id, label: t(MCP_SCOPE_FILTERS[id]), count: within(id).length }))
            // The filter for built-in servers is shown only if there are any, because users can't add one.
            .filter(({ id, count }) => id !== "default" || count > 0)}
        />
      )}
      {!isLoading && !error && !fileFault && within(filter).length === 0 && (
        <EmptyState
          detail={
            hasServers
              ? t("settings:mcpSettingsTab.noServersInScope", { scope: filter })
              : t("settings:mcp.tab.noServers")
          }
        />
      )}
      {/* All groups are in one list, so that a card keeps its state when it moves to another group. */}
      {[
        failing.length > 0 && (
          <Heading key="failing">
            {t("settings:mcpSettingsTab.needsAttention", { count: failing.length })}
          </Heading>
        ),
        ...failing.slice(0, drawn).map(cardOf),
        failing.length > 0 && others.length > 0 && (
          <Heading key="others">{t("settings:mcp.tab.serversSection")}</Heading>
        ),
        ...others.slice(0, Math.max(0, drawn - failing.length)).map(cardOf),
      ]}
      {edited && (
        <MCPServerDialog
          editServer={edited === "new" ? undefined : edited}
          defaultScope={defaultScopeForNewServer(isStudio, filter)}
          onClose={() => setEdited(null)}
        />
      )}
    </Stack>
  );
}

export function MCPSettingsTab() {
  const { t } = useTranslation();
  const areToolsOn = useAreToolsOn(ALL_MCP_TOOLS);
  // The empty dependency list keeps rerenders from fetching again. What `followServers` returns
  // becomes the effect's cleanup, so it has to stay the return value.
  useEffect(() => {
    fetchServers();
    fetchPermissions();
    return followServers();
  }, []);
  // The hooks called inside the props run on each render. Moving one of these switches behind a
  // condition would break React's hook order.
  return (
    <SettingsPage>
      <SettingContainer id="setting-mcp-servers">
        <Servers />
      </SettingContainer>
      <SettingContainer id="setting-mcp-features">
        <SettingTitle>{t("settings:mcp.tab.featuresTitle")}</SettingTitle>
        <SwitchSetting
          label={t("settings:mcp.tab.resourceMentionsLabel")}
          description={t("settings:mcp.tab.resourceMentionsDescription")}
          checked={useEnableMcpResourceMentions()}
          onChange={useSetEnableMcpResourceMentions()}
        />
        <SwitchSetting
          label={t("settings:mcp.tab.promptSlashCommandsLabel")}
          description={t("settings:mcp.tab.promptSlashCommandsDescription")}
          checked={useEnableMcpPromptSlashCommands()}
          onChange={useSetEnableMcpPromptSlashCommands()}
        />
        <SwitchSetting
          label={t("settings:mcp.tab.enableToolsLabel")}
          description={t("settings:mcp.tab.enableToolsDescription")}
          checked={areToolsOn}
          onChange={(isOn) => switchTools(ALL_MCP_TOOLS, isOn)}
        />
      </SettingContainer>
      {areToolsOn && <MCPPermissionsPanel />}
    </SettingsPage>
  );
}
