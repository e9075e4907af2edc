/*
 * Shows the settings page for hooks, with a list of global hooks and one for the current project.
 * Both lists come from the hooks store, which is loaded when the page mounts and again when the
 * project changes. Adding goes through the template gallery and editing starts from a card, but
 * both end in the same dialog, opened with a draft and a scope. Only an edit also passes the
 * existing hook.
 */
import { useEffect, useState } from "react";
import type { Hook, HookScope } from "../../../contract";
import { useCurrentProjectPath, useIsStudioMode } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, Muted, Note, Row, SettingContainer, SettingsPage, Stack } from "../../kit";
import { Heading, PageTitle, Text } from "../parts/parts";
import { HookCard } from "./HookCard";
import { type EditedHook, HookDialog } from "./HookDialog";
import { HookTemplateGallery } from "./HookTemplateGallery";
import { hookToDraft } from "./hookDraft";
import { loadHooks, useHooksStore } from "./hooksStore";

export function HooksSettingsTab() {
  const { t } = useTranslation();
  // An empty or null path becomes undefined, the one form of "no project" that the store and the
  // dialog receive.
  const project = useCurrentProjectPath() || undefined;
  const isStudio = useIsStudioMode();
  const { globalHooks, projectHooks, error } = useHooksStore();
  // Holding both overlays in one state keeps them from being open together: "gallery" shows the
  // templates, an EditedHook shows the dialog, and null shows neither.
  const [open, setOpen] = useState<EditedHook | "gallery" | null>(null);
  const close = () => setOpen(null);
  // `void` drops the promise, because an effect may return nothing but a cleanup function.
  // loadHooks catches failed reads itself and puts the message into the store's `error`.
  useEffect(() => void loadHooks(project), [project]);

  const cards = (hooks: Hook[], scope: HookScope, whenNone: string) =>
    hooks.length ? (
      hooks.map((hook) => (
        <HookCard
          key={hook.id}
          hook={hook}
          scope={scope}
          project={project}
          onEdit={() => setOpen({ hook, scope, draft: hookToDraft(hook) })}
        />
      ))
    ) : (
      <Muted>{whenNone}</Muted>
    );

  return (
    <SettingsPage>
      <SettingContainer id="setting-hooks">
        <Stack>
          <Row>
            <PageTitle>{t("settings:hooks.title")}</PageTitle>
            <Button variant="primary" onClick={() => setOpen("gallery")}>
              {t("settings:hooks.addHook")}
            </Button>
          </Row>
          <Text>{t(isStudio ? "settings:hooks.descriptionStudio" : "settings:hooks.description")}</Text>
          {error && <Note>{error}</Note>}
          <Heading>{t("settings:hooks.globalSection")}</Heading>
          {cards(globalHooks, "global", t("settings:hooks.noGlobalHooks"))}
          {!(isStudio && projectHooks.length === 0) && (
            <>
              <Heading>
                {t("settings:hooks.projectSection") + (project ? "" : t("settings:hooks.projectSectionHint"))}
              </Heading>
              {project && cards(projectHooks, "project", t("settings:hooks.noProjectHooks"))}
            </>
          )}
        </Stack>
      </SettingContainer>
      {open === "gallery" ? (
        <HookTemplateGallery
          onClose={close}
          onPick={(draft) => setOpen({ draft, scope: project && !isStudio ? "project" : "global" })}
        />
      ) : (
        open && <HookDialog edited={open} project={project} onClose={close} />
      )}
    </SettingsPage>
  );
}
