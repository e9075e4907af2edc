/*
 * Offers ready-made hooks and an empty one as starting points. Nothing is saved here: either
 * choice is turned into a draft and handed to `onPick`, and the parent decides what follows. The
 * cards are built from the template table, with names and descriptions from the translations and a
 * summary from `describeHook`.
 */
import { useTranslation } from "../../i18n";
import { Button, Muted, PlusIcon, Stack, StarIcon } from "../../kit";
import { Dialog } from "../parts/Dialog";
import { Card, Heading, Line, Text } from "../parts/parts";
import parts from "../parts/parts.module.css";
import { describeHook, emptyHookDraft, type HookBody, type HookDraft, hookToDraft } from "./hookDraft";
import styles from "./hooks.module.css";

/**
 * Each key is also part of a translation path, so a new template needs a `name` and a
 * `description` under `settings:hooks.templates`. `satisfies` checks the entries but keeps their
 * exact keys, which the typed paths and `FEATURED` rely on. Cards appear in the order of the
 * entries. Only the `npm` pattern is marked as a regular expression: its optional group covers
 * both `npm test` and `npm run test`, and `^` ties it to the start.
 */
const HOOK_TEMPLATES = {
  "review-after-pr": {
    event: "tool_after",
    matches: [{ field: "command", pattern: "gh pr create" }],
    action: {
      type: "inject",
      context:
        "A PR was just created. Before notifying anyone, simplify its code where you can, then review it for faults and address your findings.",
    },
  },
  "lint-after-edits": {
    event: "tool_after",
    matches: [{ field: "toolName", pattern: "Edit" }],
    action: { type: "inject", context: "After editing source, run the linter on the changed files." },
  },
  "ci-on-push": {
    event: "tool_after",
    matches: [{ field: "command", pattern: "git push" }],
    action: {
      type: "inject",
      context: "You just pushed. Verify CI passes before considering the work done.",
    },
  },
  "notify-on-test": {
    event: "tool_after",
    matches: [{ field: "command", pattern: "^npm (run )?test", isRegex: true }],
    action: { type: "command", command: "printf 'test run observed by hook'" },
  },
  "standing-style": {
    event: "user_message_submitted",
    action: {
      type: "inject",
      context: "Prefer existing design system tokens over hardcoded colors/spacing.",
    },
  },
} satisfies Record<string, HookBody>;

/**
 * Must be one of the keys above; its card gets the accent tone, the star and the primary button.
 */
const FEATURED = "review-after-pr";

export function HookTemplateGallery({
  onPick,
  onClose,
}: {
  /**
   * Receives a draft that has no id yet and isn't stored.
   */
  onPick(draft: HookDraft): void;
  onClose(): void;
}) {
  const { t } = useTranslation();
  return (
    <Dialog title={t("settings:hooks.gallery.title")} size="wide" onClose={onClose}>
      <Text>{t("settings:hooks.gallery.lede")}</Text>
      <Stack>
        <Heading>{t("settings:hooks.gallery.fromTemplate")}</Heading>
        {(Object.keys(HOOK_TEMPLATES) as (keyof typeof HOOK_TEMPLATES)[]).map((key) => {
          // The translated name is both the card's label and, once picked, the name in the draft,
          // where it is ordinary text that no longer follows the language.
          const name = t(`settings:hooks.templates.${key}.name`);
          return (
            <Card key={key} tone={key === FEATURED ? "accent" : "neutral"} role="group" aria-label={name}>
              <Line>
                <div className={parts.grow}>
                  <Line>
                    {key === FEATURED && <StarIcon size={13} />}
                    <strong>{name}</strong>
                  </Line>
                  <Text>{t(`settings:hooks.templates.${key}.description`)}</Text>
                  <Muted>{describeHook(HOOK_TEMPLATES[key])}</Muted>
                </div>
                <Button
                  variant={key === FEATURED ? "primary" : "secondary"}
                  onClick={() => onPick(hookToDraft({ ...HOOK_TEMPLATES[key], name }))}
                >
                  {t("settings:hooks.gallery.use")}
                </Button>
              </Line>
            </Card>
          );
        })}
        <Muted className={styles.or}>{t("settings:hooks.gallery.or")}</Muted>
        <Button className={styles.scratch} onClick={() => onPick(emptyHookDraft())}>
          <PlusIcon size={14} />
          {t("settings:hooks.gallery.fromScratch")}
        </Button>
      </Stack>
    </Dialog>
  );
}
