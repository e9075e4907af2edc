/*
 * Draws the details of one MCP server: its error, what it says about itself, its configuration,
 * tools, resources and prompts. `ServerDetails` takes everything from the server it's given and
 * leaves out sections that have nothing to show. The tool switches are the exception: they read
 * and write the shared store through patterns built by `mcpPattern`, one for the whole server and
 * one for each tool. Long lists are drawn in portions, and configured values pass through a
 * masking step before they reach the screen.
 */
import { memo, useLayoutEffect, useRef, useState } from "react";
import {
  isEnvReference,
  type McpServer,
  type McpServerConfig,
  type McpTool,
  mcpPattern,
  SECRET_MASK,
  soundsSecret,
} from "../../../contract";
import { useTranslation } from "../../i18n";
import { Muted, ToggleSwitch } from "../../kit";
import { InlineMarkdown } from "../parts/ForeignMarkdown";
import { Chevron, Group, Heading, Line, Mono, Output } from "../parts/parts";
import parts from "../parts/parts.module.css";
import { usePortions } from "../parts/usePortions";
import styles from "./mcp.module.css";
import { switchTools, useAreToolsOn } from "./mcpStore";

/** Removes the examples, which are meant for the model. */
const shortened = (description = "") =>
  description
    .replace(/<(examples?)\b[^>]*>[\s\S]*?<\/\1>/g, "")
    .replace(/\n{3,}/g, "\n\n")
    .trim();

/**
 * Memoized, so a row is skipped while its server name and tool object stay the same. The
 * comparison is by identity: a rebuilt tool object redraws the row even if its contents are equal.
 */
const ToolRow = memo(({ server, tool: { name, description } }: { server: string; tool: McpTool }) => {
  const { t } = useTranslation();
  // The switch reads and writes with this one pattern, so it shows the state of exactly what it
  // changes.
  const pattern = mcpPattern(server, name);
  const box = useRef<HTMLDivElement>(null);
  const [isExpanded, setExpanded] = useState(false);
  const [overflows, setOverflows] = useState(false);
  // Whether the description is cut off depends on the width of the box, so it's measured when
  // observing starts and again at each change of size. Without the disconnect, the observer would
  // outlive its effect.
  useLayoutEffect(() => {
    const element = box.current;
    if (!element) return;
    // Two pixels of extra height are tolerated: 42 pixels of content in a box of 40 count as
    // fitting, 43 as cut off. The width has no such margin.
    const observer = new ResizeObserver(() =>
      setOverflows(
        element.scrollWidth > element.clientWidth || element.scrollHeight > element.clientHeight + 2,
      ),
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  // An expanded box can fit all its text, which sets `overflows` to false. Testing `isExpanded`
  // too keeps the button enabled, so that the text can be collapsed again.
  const canExpand = overflows || isExpanded;
  // `data-collapsed` is left out when the row is expanded, not set to false: React would write the
  // text "false", and a selector that tests for the attribute would still match.
  return (
    <div className={styles.tool}>
      <Line>
        <ToggleSwitch
          aria-label={t("settings:mcpServerCard.toggleTool", { name })}
          checked={useAreToolsOn(pattern)}
          onChange={(isOn) => switchTools(pattern, isOn)}
        />
        <button
          type="button"
          className={`${parts.opener} ${parts.grow}`}
          disabled={!canExpand}
          aria-expanded={canExpand ? isExpanded : undefined}
          title={
            canExpand
              ? t(`settings:mcp.serverCard.${isExpanded ? "clickToCollapse" : "clickToExpand"}`)
              : undefined
          }
          onClick={() => setExpanded(!isExpanded)}
        >
          <Mono>{name}</Mono>
          {canExpand && <Chevron />}
        </button>
      </Line>
      <div ref={box} className={styles.description} data-collapsed={!isExpanded || undefined}>
        <InlineMarkdown>{shortened(description)}</InlineMarkdown>
      </div>
    </div>
  );
});

/**
 * The switch in the heading uses the pattern without a tool name, which stands for the whole
 * server. Switching it off unmounts the rows, so they come back collapsed.
 */
function Tools({ server: { name, tools } }: { server: McpServer }) {
  const { t } = useTranslation();
  const areOn = useAreToolsOn(mcpPattern(name));
  const drawn = usePortions(tools.length);
  // The same text is drawn and given to the switch as its accessible name. The drawn copy is
  // hidden from screen readers, which would otherwise read it twice.
  const label = t("settings:mcpServerCard.enableTools", { name });
  return (
    <div className={parts.group}>
      <Line>
        <Heading className={parts.grow}>{t("settings:mcp.serverCard.toolsGroup")}</Heading>
        <Muted aria-hidden>{label}</Muted>
        <ToggleSwitch
          aria-label={label}
          checked={areOn}
          onChange={(isOn) => switchTools(mcpPattern(name), isOn)}
        />
      </Line>
      {areOn && tools.slice(0, drawn).map((tool) => <ToolRow key={tool.name} server={name} tool={tool} />)}
    </div>
  );
}

/** References such as `${TOKEN}` aren't masked: they show which of the user's variables a server gets. */
const masked = (value: string) =>
  !value || isEnvReference(value)
    ? value
    : value
        .split(/(\$\{[^}]+\})/)
        .map((piece, at) => (at % 2 || !piece ? piece : SECRET_MASK))
        .join("");

/**
 * Needs only a config and the approval flag, not a whole server. A section whose command, URL or
 * record is absent or empty isn't drawn.
 */
export function Configuration({
  config: { command, args = [], url, env, headers },
  awaitsApproval,
}: {
  config: McpServerConfig;
  /**
   * before approval, only values whose names sound secret are masked: others, such as NODE_OPTIONS, can decide which
   * code runs
   */
  awaitsApproval: boolean;
}) {
  const { t } = useTranslation();
  // An empty or absent record gives `false`, which React doesn't draw. When a value is masked,
  // `masked` splits it around its references, which land at the odd positions. Unless
  // `isEnvReference` accepts the whole value, "Bearer ${TOKEN}" splits into "Bearer ", "${TOKEN}"
  // and an empty piece, so the first is replaced by the mask and the reference stays readable.
  const values = (label: string, record: Record<string, string> = {}) =>
    Object.keys(record).length > 0 && (
      <div>
        {label}
        {Object.entries(record).map(([key, value]) => (
          <div key={key}>
            <Mono>{`${key} = ${awaitsApproval && !soundsSecret(key) ? value : masked(value)}`}</Mono>
          </div>
        ))}
      </div>
    );
  return (
    <Group title={t("settings:mcp.serverCard.configuration")}>
      {command && (
        <div>
          {t("settings:mcp.serverCard.commandLabel")} <Mono>{[command, ...args].join(" ")}</Mono>
        </div>
      )}
      {url && (
        <div>
          {t("settings:mcp.serverCard.urlLabel")} <Mono>{url}</Mono>
        </div>
      )}
      {values(t("settings:mcp.serverCard.environmentLabel"), env)}
      {values(t("settings:mcp.serverCard.headersLabel"), headers)}
    </Group>
  );
}

export function ServerDetails({ server }: { server: McpServer }) {
  const { t } = useTranslation();
  // One count serves both lists, so it has to follow the longer one. With 40 resources and 5
  // prompts it can grow to 40, and slicing the prompts past their end does no harm. The tools have
  // a count of their own in `Tools`.
  const drawn = usePortions(Math.max(server.resources.length, server.prompts.length));
  const { serverInfo, instructions, config, errorDetail, tools, resources, prompts } = server;
  // A project server that is disabled is treated as awaiting approval, so `Configuration` shows
  // its plainly named values as they are. In any other state or scope, all of its environment
  // variables and headers go through `masked`. The instructions can take the keyboard focus only
  // if there are some.
  return (
    <div className={styles.details}>
      {errorDetail && <Output>{errorDetail}</Output>}
      {(serverInfo || instructions) && (
        <Group title={t("settings:mcp.serverCard.serverInfo")}>
          {serverInfo && <div>{`${serverInfo.name} v${serverInfo.version}`}</div>}
          <div tabIndex={instructions ? 0 : undefined} className={styles.instructions}>
            <InlineMarkdown>{instructions}</InlineMarkdown>
          </div>
        </Group>
      )}
      <Configuration
        config={config}
        awaitsApproval={server.status === "disabled" && server.scope === "project"}
      />
      {tools.length > 0 && <Tools server={server} />}
      {resources.length > 0 && (
        <Group title={t("settings:mcp.serverCard.resourcesGroup")}>
          {resources.slice(0, drawn).map(({ name, uri, description }) => (
            <div key={uri}>
              <strong>{name}</strong> — <Mono>{uri}</Mono>
              <Muted>{description}</Muted>
            </div>
          ))}
        </Group>
      )}
      {prompts.length > 0 && (
        <Group title={t("settings:mcp.serverCard.promptsGroup")}>
          {prompts.slice(0, drawn).map(({ name, description }) => (
            <div key={name}>
              <strong>{name}</strong>
              {description && ` — ${description}`}
            </div>
          ))}
        </Group>
      )}
    </div>
  );
}
