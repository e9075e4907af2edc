import { Component, type ErrorInfo, type ReactNode } from "react";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, EmptyState } from "../../kit";

interface Props {
  /** after an error, the view is tried again when this changes */
  tabId: string | undefined;
  children: ReactNode;
}

interface State {
  tabId?: string;
  failure?: { error: unknown };
}

/**
 * Limits an error to the tab that causes it. Tabs are restored at every start, so an error in the whole
 * window would make the project unusable.
 */
export class TabBoundary extends Component<Props, State> {
  override state: State = {};

  static getDerivedStateFromProps({ tabId }: Props, state: State): State | null {
    return tabId === state.tabId ? null : { tabId, failure: undefined };
  }

  static getDerivedStateFromError(error: unknown): State {
    return { failure: { error } };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    logger.error(LogCategory.APP, "A tab failed: {}\n{}", getErrorMessage(error), componentStack ?? "");
  }

  override render(): ReactNode {
    const { failure } = this.state;
    if (!failure) return this.props.children;
    return <TabFailure error={failure.error} onRetry={() => this.setState({ failure: undefined })} />;
  }
}

function TabFailure({ error, onRetry }: { error: unknown; onRetry(): void }) {
  const { t } = useTranslation();
  return (
    <EmptyState role="alert" title={t("common:errorBoundary.title")} detail={getErrorMessage(error)}>
      <Button onClick={onRetry}>{t("common:buttons.retry")}</Button>
    </EmptyState>
  );
}
