/*
 * Shows the permission rules for MCP tools in two groups, denied ones before allowed ones, each
 * rule with a switch. The rules and the servers they belong to are read from the MCP store.
 * Flipping a switch doesn't turn a rule into its opposite but removes it from the store, so a row
 * has no state to keep.
 */
import { ALL_MCP_TOOLS, type McpPermissionRule, parseMcpToolName } from "../../../contract";
import { useTranslation } from "../../i18n";
import {
  Badge,
  CheckIcon,
  SettingContainer,
  SettingInfo,
  SettingTitle,
  Stack,
  ToggleSwitch,
  Tooltip,
} from "../../kit";
import { Group, Line, Text } from "../parts/parts";
import parts from "../parts/parts.module.css";
import { removePermission, useMCPStore } from "./mcpStore";

function MCPPermissionRow({ pattern, action }: McpPermissionRule) {
  const { t } = useTranslation();
  const tool = parseMcpToolName(pattern);
  // Matches a pattern that names a server without a tool. `mcp__mail` gives "mail";
  // `mcp__mail__send` doesn't match, because the lookahead refuses a second double underscore, and
  // is left to parseMcpToolName.
  const wholeServer = /^mcp__((?:(?!__).)+)$/i.exec(pattern)?.[1];
  const serverName = wholeServer ?? tool.serverName;
  // A rule may name a server that isn't in the store. Its scope is then undefined, and the badge
  // falls back to the "local" tone.
  const scope = useMCPStore(({ servers }) => servers[serverName]?.scope);
  // Goes from the widest rule to the narrowest: all tools, all tools of one server, a single tool.
  const label =
    pattern.toLowerCase() === ALL_MCP_TOOLS
      ? t("settings:mcp.permissions.allTools")
      : wholeServer
        ? t("settings:mcpPermissionsPanel.allServerTools", { serverName })
        : tool.toolName;
  const isAllowed = action === "allow";
  // The tip tells what removing the rule brings: an allowed tool needs permission again, and a
  // denied tool or server is enabled.
  const tip = isAllowed ? "clickToRequirePermission" : wholeServer ? "enableTools" : "enableTool";
  return (
    <Line>
      <Tooltip content={t(`settings:mcp.permissions.${tip}`)} direction="top">
        <ToggleSwitch
          checked={isAllowed}
          aria-label={t(
            `settings:mcpPermissionsPanel.${isAllowed ? "revokeAutoApprovePattern" : "reEnablePattern"}`,
            { pattern },
          )}
          onChange={() => removePermission(pattern)}
        />
      </Tooltip>
      <span className={parts.cut}>{label}</span>
      {serverName && (
        <Badge tone={scope ?? "local"} title={serverName}>
          {serverName}
        </Badge>
      )}
    </Line>
  );
}

/** All permission rules for tools. Switching a rule off deletes it. */
export function MCPPermissionsPanel() {
  const { t } = useTranslation();
  const permissions = useMCPStore((state) => state.permissions);
  // Yields false for an action without rules, so that no empty group with a bare title appears.
  const group = (action: McpPermissionRule["action"], title: string) => {
    const rules = permissions.filter((rule) => rule.action === action);
    return (
      rules.length > 0 && (
        <Group title={title}>
          {rules.map((rule) => (
            <MCPPermissionRow key={rule.pattern} {...rule} />
          ))}
        </Group>
      )
    );
  };
  return (
    <SettingContainer id="setting-mcp-tool-permissions">
      <SettingTitle>{t("settings:mcp.permissions.title")}</SettingTitle>
      <SettingInfo>{t("settings:mcp.permissions.description")}</SettingInfo>
      <Stack>
        {permissions.length === 0 && (
          <Line>
            <CheckIcon size={14} />
            <Text>{t("settings:mcp.permissions.allEnabled")}</Text>
          </Line>
        )}
        {group("deny", t("settings:mcp.permissions.disabledGroup"))}
        {group("allow", t("settings:mcp.permissions.alwaysAllowGroup"))}
      </Stack>
    </SettingContainer>
  );
}
