/*
 * Draws the state of a built-in sign-in without keeping any of it except the short-lived "copied"
 * label. The sign-in comes in as one object, and the first state that applies wins: a pending
 * code, then a message, then several accounts, then a single one. If none applies, nothing is
 * drawn.
 */
import { useTranslation } from "../../i18n";
import { Badge, Button, copyText, Note, Stack, useCopied } from "../../kit";
import { openExternal } from "../parts/leaveSettings";
import { Group, Line, LinkButton, Text } from "../parts/parts";
import parts from "../parts/parts.module.css";
import styles from "./mcp.module.css";
import type { BuiltInSignIn } from "./useBuiltInSignIn";

/** Shows the code for a sign-in, its result, or the signed-in account. */
export function SignInPanel({
  signIn: { code, message, account, accounts = [], dropCode },
}: {
  signIn: BuiltInSignIn;
}) {
  const { t } = useTranslation();
  const [isCopied, setCopied] = useCopied();
  // A code hides any message or account until it's gone, for instance through `dropCode`. If
  // copying fails, the rejection is swallowed and the button keeps its first label; the code stays
  // readable beside it.
  if (code)
    return (
      <Stack>
        <Line>
          <strong className={parts.grow}>{t("settings:mcp.serverCard.signInPanelTitle")}</strong>
          <Button small onClick={dropCode}>
            {t("settings:mcp.serverCard.signInDismiss")}
          </Button>
        </Line>
        <Line>
          <Text>{t("settings:mcp.serverCard.signInStepCopy")}</Text>
          <span className={styles.code}>{code.userCode}</span>
          <Button
            small
            onClick={() =>
              copyText(code.userCode).then(
                () => setCopied(true),
                () => {},
              )
            }
          >
            {t(isCopied ? "settings:mcp.serverCard.signInCopied" : "settings:mcp.serverCard.signInCopy")}
          </Button>
        </Line>
        <Text>{t("settings:mcp.serverCard.signInStepPaste")}</Text>
        <Text>
          {t("settings:mcp.serverCard.signInFallback")}{" "}
          <LinkButton onClick={() => openExternal(code.verificationUrl)}>{code.verificationUrl}</LinkButton>
        </Text>
      </Stack>
    );
  if (message) return <Note tone={message.isError ? "error" : "info"}>{message.text}</Note>;
  // The list needs at least two accounts. With one or none, the panel falls through to the line
  // below, which depends on `account` and not on this list.
  if (accounts.length > 1)
    return (
      <Group title={t("settings:mcp.serverCard.signedInAccounts")}>
        {accounts.map(({ email, isDefault }) => (
          <Line key={email}>
            {email}
            {isDefault && <Badge>{t("settings:mcp.serverCard.defaultAccountBadge")}</Badge>}
          </Line>
        ))}
      </Group>
    );
  return account ? <Text>{t("settings:mcp.serverCard.signedInAs", { account })}</Text> : null;
}
