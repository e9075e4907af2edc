/*
 * Renders the web search settings: a switch and, while it is on, the field for a Brave Search API
 * key. The outer component deals with the switch alone. The inner one takes text, error and
 * handlers from `useBraveKeyField` and picks the hints that fit. Turning the switch off unmounts
 * the inner component, so typed text and an error last only as long as the switch is on.
 */
import { useId } from "react";
import { useAuthStore, useEnableWebSearch, useHasBraveSearchApiKey, useSetEnableWebSearch } from "../../core";
import { useTranslation } from "../../i18n";
import {
  IconButton,
  InlineResultLine,
  Input,
  KeyIcon,
  SettingContainer,
  SettingDescription,
  SettingLabel,
  SettingRow,
  SettingSection,
  SettingTitle,
  SwitchSetting,
  TrashIcon,
} from "../../kit";
import { useBraveKeyField } from "./useBraveKeyField";
import styles from "./WebSearchSection.module.css";

const BRAVE_SEARCH_API_PAGE = "https://brave.com/search/api/";

export function WebSearchSection() {
  const { t } = useTranslation();
  const isEnabled = useEnableWebSearch();
  // The setter hook may be called inside the JSX because this place is reached on every render.
  // Behind the `isEnabled` condition it would change the order of the hooks.
  return (
    <SettingContainer id="setting-web-search">
      <SettingTitle>{t("settings:webSearch.title")}</SettingTitle>
      <SwitchSetting
        label={t("settings:webSearch.enableLabel")}
        description={t("settings:webSearch.enableDescription")}
        checked={isEnabled}
        onChange={useSetEnableWebSearch()}
      />
      {isEnabled && <BraveKey />}
    </SettingContainer>
  );
}

/**
 * The bullets for a stored key are a placeholder and not the value, so typing starts from an empty
 * field. The props in `field` are spread last and therefore win over an equal prop set before
 * them.
 */
function BraveKey() {
  const { t } = useTranslation();
  // Ties the label to its input with an id that is unique to this instance.
  const id = useId();
  const hasKey = useHasBraveSearchApiKey();
  const planIncludesSearch = useAuthStore((state) => state.hasBilling);
  // With a plan that includes search and no key, this is true: the success line and the "optional"
  // suffix appear. Once a key is stored both vanish, but the description below still depends on
  // the plan alone.
  const isOptional = planIncludesSearch && !hasKey;
  const { field, error, isEditing, removeKey } = useBraveKeyField();
  return (
    <>
      {isOptional && (
        <SettingSection>
          <InlineResultLine tone="success">{t("settings:webSearch.includedWithPlan")}</InlineResultLine>
          <SettingDescription>{t("settings:webSearch.optionalAddKey")}</SettingDescription>
        </SettingSection>
      )}
      <SettingSection>
        <SettingRow>
          <SettingLabel>
            <label htmlFor={id}>
              {t("settings:webSearch.braveApiKeyLabel")}
              {isOptional && ` ${t("common:labels.optional")}`}
            </label>
          </SettingLabel>
          <KeyIcon size={14} />
          <Input
            id={id}
            type="password"
            autoComplete="off"
            spellCheck={false}
            className={styles.key}
            placeholder={
              hasKey && !isEditing ? "•".repeat(33) : t("settings:webSearch.braveApiKeyPlaceholder")
            }
            {...field}
          />
          {hasKey && (
            <IconButton
              icon={TrashIcon}
              label={t("settings:webSearch.removeApiKeyTooltip")}
              data-testid="brave-search-delete-key"
              // keeps the focus in the field, because leaving it would save the typed text first
              onMouseDown={(event) => event.preventDefault()}
              onClick={removeKey}
            />
          )}
        </SettingRow>
        {error && <InlineResultLine tone="error">{t(`settings:webSearch.errors.${error}`)}</InlineResultLine>}
        <SettingDescription>
          {planIncludesSearch ? (
            t("settings:webSearch.overrideBuiltInDescription")
          ) : (
            <>
              {t("settings:webSearch.requiredForOpenModelsDescription")}{" "}
              <a href={BRAVE_SEARCH_API_PAGE} target="_blank" rel="noreferrer" className={styles.link}>
                {t("settings:webSearch.braveApiLinkText")}
              </a>
            </>
          )}
        </SettingDescription>
      </SettingSection>
    </>
  );
}
