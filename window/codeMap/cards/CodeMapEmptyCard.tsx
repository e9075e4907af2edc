/*
 * Explains why there is no map, or no named one, and offers the settings, a build or both. The
 * flags at the top decide which helper is to blame, the helper or the reason then decides the
 * text, and flags and text together decide the buttons.
 */
import type { CodeMapCurationFailure, CodeMapStatus } from "../../../contract";
import { type TextKey, useTranslation } from "../../i18n";
import { Button } from "../../kit";
import { isFromNamingModel, type NamingState } from "../status/readStatus";
import { Card, SettingsButton } from "./Card";
import { helperText, namesOf, namingFailureText } from "./texts";

interface Props extends NamingState {
  reason?: CodeMapStatus["curationReason"];
  failure?: CodeMapCurationFailure | null;
  /** whether there is a map, although its areas have no names */
  hasBuild: boolean;
  isAutoNamingOff: boolean;
  onBuild(): void;
  isBuilding: boolean;
}

export function CodeMapEmptyCard({
  reason,
  failure = null,
  hasBuild,
  canCurateNow,
  unusableHelper,
  isAutoNamingOff,
  onBuild,
  isBuilding,
}: Props) {
  const { t } = useTranslation();
  const isNamingModelUnusable = isFromNamingModel(unusableHelper) && !canCurateNow;
  // This stays false without a build, so an unusable naming model then shows the settings button
  // next to the build button. With a build, only the settings button is left.
  const lacksModel = hasBuild && (isNamingModelUnusable || (reason === "no_provider" && !canCurateNow));
  // Another helper is blamed only if the lack of a model is the cause. Otherwise its text would
  // hide the real reason, such as an exhausted budget.
  const helper = isNamingModelUnusable || lacksModel ? unusableHelper : null;

  function bodyText(): TextKey {
    if (helper) return helperText(helper);
    if (!hasBuild) return "common:codeMap.emptyBody";
    if (lacksModel) return "common:codeMap.uncuratedNoProvider";
    if (reason === "budget_exhausted")
      return `common:codeMap.${isAutoNamingOff ? "uncuratedAutoNamingOff" : "uncuratedBudgetExhausted"}`;
    return reason === "failed" ? namingFailureText(failure) : "common:codeMap.uncuratedBody";
  }

  // The key is kept because it also decides on the settings button: a rejected key brings it up,
  // but an account failure, which has a different key, doesn't.
  const body = bodyText();
  const title = !hasBuild ? "emptyTitle" : reason === "failed" ? "uncuratedFailedTitle" : "uncuratedTitle";
  return (
    <Card title={t(`common:codeMap.${title}`)} text={t(body, namesOf(helper ?? failure))}>
      {(isNamingModelUnusable || lacksModel || body === "common:codeMap.uncuratedFailedAuth") && (
        <SettingsButton helper={unusableHelper} />
      )}
      {!lacksModel && (
        <Button variant="primary" disabled={isBuilding} onClick={onBuild}>
          {t(hasBuild ? "common:codeMap.rebuildButton" : "common:codeMap.buildButton")}
        </Button>
      )}
    </Card>
  );
}
